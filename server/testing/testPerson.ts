import { randomUUID } from 'node:crypto';
import { io, type Socket } from 'socket.io-client';
import type { EventsFromClient, EventsToClient } from '../../protocol/events';
import type { OutgoingMessage, OwnUser, WireMessage, WireRoom } from '../../protocol/records';
import type { TestServer } from './testServer';

interface Answer {
  status: number;
  // Tests look into answers of every kind.
  // biome-ignore lint/suspicious/noExplicitAny: a wrong field shows as a failing test
  body: any;
}

interface Received {
  event: string;
  // biome-ignore lint/suspicious/noExplicitAny: as above
  payload: any;
}

export async function call(
  server: Pick<TestServer, 'url'>,
  token: string,
  method: string,
  path: string,
  body?: unknown,
): Promise<Answer> {
  const isForm = body instanceof FormData || body instanceof Uint8Array;
  const response = await fetch(server.url + path, {
    method,
    body: body === undefined || isForm ? (body as BodyInit | undefined) : JSON.stringify(body),
    headers: {
      ...(token ? { authorization: `Bearer ${token}` } : {}),
      ...(isForm ? {} : { 'content-type': 'application/json' }),
    },
  });
  const answer = await response.json();
  if (!response.ok && !/[а-яё]/i.test(answer.error))
    throw new Error(`${method} ${path} refuses without a Russian text`);
  return { status: response.status, body: answer };
}

/** The verifiers that a client derives from a password. */
export const verifiers = (password: string) => ({
  authHash: `current ${password}`,
  legacyAuthHash: `older ${password}`,
  legacyV1Hash: `oldest ${password}`,
});

/** For people who wait for a room's secret: nobody is asked to seal it for another text. */
export const PUBLIC_KEY = JSON.stringify({
  kty: 'EC',
  crv: 'P-256',
  x: 'eNz9Q4bCDdh7kCPq0x1IJvJqDD8BSXzmygrqlgozedc',
  y: 'ynnHQoJrVM1X-ku5pDcvntfYbRTlrsAPhZZ41Kr-xkI',
});

/** JSON text of lists inside each other. */
export const nestedLists = (depth: number) => '['.repeat(depth) + ']'.repeat(depth);

/** One device of a person: a token, an event channel, and what came over it. */
export class Device {
  readonly received: Received[] = [];
  readonly socket: Socket<EventsToClient, EventsFromClient>;
  readonly #server: Pick<TestServer, 'url'>;
  readonly user: OwnUser;
  readonly token: string;

  constructor(server: Pick<TestServer, 'url'>, user: OwnUser, token: string) {
    this.#server = server;
    this.user = user;
    this.token = token;
    this.socket = io(server.url, {
      auth: { token },
      transports: ['websocket'],
      reconnectionDelay: 10,
      reconnectionDelayMax: 50,
      forceNew: true,
    });
    this.socket.onAny((event: string, payload: unknown) => this.received.push({ event, payload }));
  }

  get id(): string {
    return this.user.id;
  }

  call(method: string, path: string, body?: unknown): Promise<Answer> {
    return call(this.#server, this.token, method, path, body);
  }

  /** The answer's body; a refusal fails the test with its text. */
  async post(path: string, body?: unknown) {
    return succeeded(await this.call('POST', path, body));
  }

  async get(path: string) {
    return succeeded(await this.call('GET', path));
  }

  emit(event: keyof EventsFromClient, payload: object): Promise<Record<string, unknown>> {
    return this.socket.timeout(30_000).emitWithAck(event as 'message:send', payload as OutgoingMessage);
  }

  async send(roomId: string, text: string, more: object = {}): Promise<WireMessage> {
    const answer = await this.emit('message:send', { roomId, senderId: this.id, type: 'text', text, ...more });
    if (!answer.ok) throw new Error(String(answer.error));
    const { messages } = await this.get(`/api/rooms/${roomId}/messages?limit=1`);
    return messages[0];
  }

  async rooms(): Promise<WireRoom[]> {
    return (await this.get('/api/rooms')).rooms;
  }

  async room(id: string): Promise<WireRoom> {
    const room = (await this.rooms()).find((one) => one.id === id);
    if (!room) throw new Error('Not in this room');
    return room;
  }

  /**
   * What has come since the last time, once everything sent before has arrived: an answer over the same channel comes
   * after it.
   */
  async events(): Promise<Received[]> {
    await this.emit('message:listened', { messageId: 'none', roomId: '', userId: '' });
    return this.received.splice(0);
  }

  async eventNames(): Promise<string[]> {
    return (await this.events()).map(({ event }) => event);
  }

  leave(): void {
    this.socket.disconnect();
  }
}

function succeeded({ status, body }: Answer) {
  if (status >= 300) throw new Error(`${status}: ${body.error}`);
  return body;
}

/** Makes an account with the password "пароль" and connects a first device. */
export async function register(server: Pick<TestServer, 'url'>, username: string, more: object = {}): Promise<Device> {
  const account = {
    username,
    displayName: username,
    ...verifiers('пароль'),
    publicKeyJwk: `public key of ${username}`,
    encryptedPrivateKey: `private key of ${username}`,
    kdfSalt: 'salt',
    kdfVersion: 4,
    ...more,
  };
  const { user, token } = succeeded(await call(server, '', 'POST', '/api/auth/register', account));
  return connect(server, user, token);
}

export async function signIn(server: Pick<TestServer, 'url'>, username: string, password = 'пароль'): Promise<Device> {
  const answer = await call(server, '', 'POST', '/api/auth/login', { username, ...verifiers(password) });
  const { user, token } = succeeded(answer);
  return connect(server, user, token);
}

async function connect(server: Pick<TestServer, 'url'>, user: OwnUser, token: string): Promise<Device> {
  const device = new Device(server, user, token);
  await new Promise<void>((resolve) => device.socket.once('connect', resolve));
  return device;
}

/** A group of the first device's person, in which everybody has the secret. */
export async function makeGroup(owner: Device, ...others: Device[]): Promise<string> {
  const body = { name: 'Группа', type: 'text', encryptedCode: `secret of ${owner.user.username}` };
  const { room } = await owner.post('/api/rooms/create', body);
  for (const { id, user } of others) {
    const encryptedCodeForTarget = `wrap for ${user.username}`;
    await owner.post(`/api/rooms/${room.id}/invite`, { targetUserId: id, encryptedCodeForTarget });
  }
  for (const device of [owner, ...others]) await device.events();
  return room.id;
}

/** So many groups with this person in them, without the requests: made by themselves, or by who put them there. */
export function fillRooms({ rows }: TestServer, count: number, userId: string, invitedBy: string | null = null): void {
  const batch = randomUUID();
  rows(
    `WITH RECURSIVE numbers (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < ?)
     INSERT INTO rooms (id, type, name, createdBy, activeAt) SELECT ? || n, 'text', 'Группа', ?, ? + n FROM numbers`,
    count,
    batch,
    invitedBy ?? userId,
    Date.now(),
  );
  rows(
    `INSERT INTO members (roomId, userId, readAt, invitedBy, isNew)
       SELECT id, ?1, activeAt, ?2, ?2 IS NOT NULL FROM rooms WHERE id LIKE ?3`,
    userId,
    invitedBy,
    `${batch}%`,
  );
}
