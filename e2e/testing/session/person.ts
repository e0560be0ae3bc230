import type { Message, Room } from '../../../protocol/records';
import { createSession } from '../../../src/core/session/assembly/createSession';
import type { Environment, EventChannel } from '../../../src/core/session/environment';
import { compact, type LayoutPolicy } from '../../../src/core/session/layoutPolicy';
import type { Session } from '../../../src/core/session/session';
import type { SessionState } from '../../../src/core/session/sessionState';
import type { Line } from '../line/line';
import { createDevice, type Device, type DeviceOptions } from './device';

const PASSWORD = 'correct horse';
const PATIENCE_MS = 20_000;

interface PersonOptions extends DeviceOptions {
  displayName?: string;
  password?: string;
  policy?: LayoutPolicy;
}

/** Somebody with a real session on one device. Everything a screen could do goes through `session`. */
export class Person {
  private constructor(
    readonly server: { url: string },
    readonly username: string,
    readonly device: Device,
    readonly session: Session,
    private readonly password: string,
  ) {}

  static async arrive(
    server: { url: string },
    mode: 'login' | 'register',
    username: string,
    options: PersonOptions = {},
  ) {
    const { displayName = '', password = PASSWORD, policy = compact } = options;
    const device = await createDevice(server, options);
    const person = new Person(server, username, device, createSession(device.environment, policy), password);
    const enter = async () => {
      await person.session.start();
      await person.session.auth({ mode, username, password, displayName });
      await person.isReady();
    };
    await (mode === 'register' ? prepare([person], enter) : enter());
    return person;
  }

  get state(): SessionState {
    return this.session.store.getState();
  }

  get line(): Line {
    return this.device.line;
  }

  get id(): string {
    return this.state.user?.id ?? '';
  }

  /** For events that belong to an ability of the screens. */
  get channel(): EventChannel {
    const channels: EventChannel[] = [];
    const unregister = this.session.registerAbility({ onChannel: (channel) => void channels.push(channel) });
    unregister();
    if (!channels[0]) throw new Error('Not signed in');
    return channels[0];
  }

  /** The same account on another device. */
  signInElsewhere(options: PersonOptions = {}): Promise<Person> {
    return Person.arrive(this.server, 'login', this.username, { password: this.password, ...options });
  }

  /** Another page of the same browser. It may live in a slightly different environment. */
  async openPage(changes: Partial<Environment> = {}): Promise<Person> {
    const session = createSession({ ...this.device.environment, ...changes }, this.session.getPolicy());
    const person = new Person(this.server, this.username, this.device, session, this.password);
    await session.start();
    return person;
  }

  /** Closes the page and opens it again. */
  reload(): Promise<Person> {
    this.session.dispose();
    return this.openPage();
  }

  /** Loses the connection, and gets it back. */
  async reconnect(): Promise<void> {
    this.line.cut();
    await this.until('the break', ({ connected }) => !connected);
    this.line.mend();
    await this.isReady();
  }

  /** Gives up the device. To close only its page, dispose of the session. */
  close(): void {
    this.session.dispose();
    this.line.close();
  }

  /** Waits until `look` finds something in the state. */
  until<Found>(what: string, look: (state: SessionState) => Found | null | undefined | false): Promise<Found> {
    return new Promise((resolve, reject) => {
      const check = (state: SessionState) => {
        const found = look(state);
        if (found === null || found === undefined || found === false) return;
        clearTimeout(timer);
        unsubscribe();
        resolve(found);
      };
      const unsubscribe = this.session.store.subscribe(check);
      const timer = setTimeout(() => {
        unsubscribe();
        reject(new Error(`${this.username} waits in vain for ${what}. ${this.describe()}`));
      }, PATIENCE_MS);
      check(this.state);
    });
  }

  async isReady(): Promise<void> {
    await this.until('the connection and the lists', (state) => state.connected && state.roomsPhase === 'ready');
  }

  /** A room in the list, by the name it shows. */
  findsRoom(name: string): Promise<Room> {
    return this.until(`the room "${name}"`, ({ rooms }) => rooms.find(({ displayName }) => displayName === name));
  }

  async opens(roomId: string): Promise<void> {
    this.session.setOpenRoom(roomId);
    await this.until('the messages of the room', ({ open }) => open?.roomId === roomId && open.phase === 'ready');
  }

  /** Waits until the open room shows exactly these texts, oldest first. */
  async sees(...texts: string[]): Promise<void> {
    const wanted = texts.join('\n');
    await this.until(`"${texts.join('", "')}"`, () => this.texts().join('\n') === wanted);
  }

  texts(): string[] {
    return this.state.open?.messages.map(({ text }) => text) ?? [];
  }

  /** A message of the open room, by its text. */
  message(text: string): Message {
    const message = this.state.open?.messages.find((candidate) => candidate.text === text);
    if (!message) throw new Error(`${this.username} sees no "${text}". ${this.describe()}`);
    return message;
  }

  private describe(): string {
    const rooms = this.state.rooms.map(({ displayName, unreadCount }) => `${displayName} (${unreadCount})`);
    return `On the screen: "${this.texts().join('", "')}". In the list: ${rooms.join(', ') || 'nothing'}.`;
  }
}

/**
 * Over an instant line: for what a test only needs to begin with. Newcomers arrive over a slow one in the journeys with
 * a screen.
 */
export async function prepare<Result>(people: Person[], run: () => Promise<Result>): Promise<Result> {
  const delays = people.map(({ line }) => ({ line, delayMs: line.delayMs }));
  for (const { line } of people) line.delayMs = 0;
  const result = await run();
  for (const { line, delayMs } of delays) line.delayMs = delayMs;
  return result;
}

export function register(server: { url: string }, username: string, options?: PersonOptions): Promise<Person> {
  return Person.arrive(server, 'register', username, options);
}

export async function befriend(one: Person, other: Person): Promise<void> {
  await one.session.friendRequest({ targetUsername: other.username });
  const request = await other.until(`a request of ${one.username}`, ({ incoming }) =>
    incoming.find(({ user }) => user.id === one.id),
  );
  await other.session.friendRespond(request.friendshipId, 'accept');
  const isFriend = (person: Person) => (state: SessionState) => state.friends.some(({ user }) => user.id === person.id);
  await Promise.all([one.until(other.username, isFriend(other)), other.until(one.username, isFriend(one))]);
}

/** Boris, with a chat to his friend Anna. She is away: a test lets her sign in on its pages. */
export async function registerWriter(server: { url: string }): Promise<{ writer: Person; roomId: string }> {
  const [reader, writer] = await Promise.all([register(server, 'anna'), register(server, 'boris')]);
  await befriend(writer, reader);
  const { id: roomId } = await writer.session.openDM(reader.id);
  reader.close();
  return { writer, roomId };
}
