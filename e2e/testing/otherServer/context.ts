import { randomUUID } from 'node:crypto';
import type { FastifyInstance } from 'fastify';
import type { DefaultEventsMap, Server as SocketServer } from 'socket.io';
import type { EventsFromClient, EventsToClient } from '../../../protocol/events';
import type { OwnUser, RoomType, WireMessage, WireRoom } from '../../../protocol/records';

/** In what servers differ, each in its own right. */
export interface Habits {
  /** The time of the next message. */
  now(): number;
  nameDirectChat(one: string, other: string): string;
  /** What "/api/health" answers: some record or text, maybe an empty one. */
  health: unknown;
  /** The status of every attempt to renew an account's keys, for a server that fails at it. */
  upgradeStatus?: number;
  /** So many times it is too busy for a new event channel. */
  busyTimes: number;
}

/** The forms in which a client sends a password. An account keeps one of them. */
export const VERIFIERS = ['authHash', 'legacyAuthHash', 'legacyV1Hash'] as const;
export type Verifiers = Partial<Record<(typeof VERIFIERS)[number], string>>;

export type KeyFields = Pick<OwnUser, 'publicKeyJwk' | 'encryptedPrivateKey' | 'kdfSalt' | 'kdfVersion'>;

export interface NewAccount extends KeyFields {
  username: string;
  displayName: string;
  verifiers: Verifiers;
}

export interface Account extends NewAccount {
  id: string;
}

/** What lies here for one member of a room. */
export interface Membership {
  encryptedCode?: string;
  invitedEncryptedCode?: string;
  inviterPublicKeyJwk?: string;
  encryptedKeyHistory?: string;
  readAt: number;
}

export interface OtherRoom {
  id: string;
  type: RoomType;
  name: string;
  createdBy: string;
  keyEpoch: number;
  members: Map<string, Membership>;
  messages: WireMessage[];
}

export interface Call<Body> {
  caller: Account;
  token: string;
  body: Body;
  params: Record<'id' | 'index' | 'name', string>;
  query: Record<string, string | undefined>;
}

export class Refusal extends Error {
  constructor(
    readonly statusCode: number,
    message: string,
    readonly details: object = {},
  ) {
    super(message);
  }
}

type Channel = SocketServer<EventsFromClient, EventsToClient, DefaultEventsMap, { account: Account }>;

/** What the subjects of the server share: its records, and the ways to be asked and to tell. */
export class Context {
  readonly accounts = new Map<string, Account>();
  readonly accountsByToken = new Map<string, Account>();
  readonly rooms = new Map<string, OtherRoom>();

  constructor(
    readonly http: FastifyInstance,
    readonly channel: Channel,
    readonly habits: Habits,
  ) {}

  /** For whoever is signed in. Without a result the answer is `{}`. */
  route<Body = unknown>(endpoint: string, handle: (call: Call<Body>) => unknown): void {
    const [method = '', url = ''] = endpoint.split(' ');
    this.http.route({
      method,
      url,
      handler: async ({ headers, body, params, query }) => {
        const token = headers.authorization?.replace('Bearer ', '') ?? '';
        const caller = this.accountsByToken.get(token);
        if (!caller) throw new Refusal(401, 'Требуется авторизация');
        return handle({ caller, token, body, params, query } as Call<Body>) ?? {};
      },
    });
  }

  /** The result becomes the acknowledgement. */
  onEvent<Event extends keyof EventsFromClient>(
    event: Event,
    handle: (caller: Account, payload: Parameters<EventsFromClient[Event]>[0]) => unknown,
  ): void {
    this.channel.on('connection', (socket) => {
      const listener = (payload: Parameters<EventsFromClient[Event]>[0], acknowledge?: (answer: object) => void) => {
        try {
          const result = handle(socket.data.account, payload);
          acknowledge?.({ ok: true, ...(result as object | undefined) });
        } catch (error) {
          acknowledge?.({ ok: false, error: (error as Error).message });
        }
      };
      socket.on(event, listener as never);
    });
  }

  send<Event extends keyof EventsToClient>(
    people: Iterable<string>,
    event: Event,
    ...payload: Parameters<EventsToClient[Event]>
  ): void {
    for (const id of people) this.channel.to(id).emit(event, ...payload);
  }

  addAccount(fields: NewAccount): Account {
    const account = { id: randomUUID(), ...fields };
    this.accounts.set(account.id, account);
    return account;
  }

  account(id: string): Account {
    const account = this.accounts.get(id);
    if (!account) throw new Refusal(404, 'Пользователь не найден');
    return account;
  }

  /** A room for one of its members. */
  room(id: string, { id: memberId }: Account): OtherRoom {
    const room = this.rooms.get(id);
    if (!room) throw new Refusal(404, 'Чат не найден');
    if (!room.members.has(memberId)) throw new Refusal(403, 'Нет доступа');
    return room;
  }

  /** The room as this member gets it. */
  describeRoom({ id, type, name, createdBy, keyEpoch, members, messages }: OtherRoom, { id: own }: Account) {
    const { readAt = 0, ...keys } = members.get(own) ?? {};
    const [peerId = ''] = [...members.keys()].filter((memberId) => memberId !== own);
    const dmPeer = type === 'dm' ? this.describe(this.account(peerId)) : undefined;
    return {
      ...{ id, type, name, createdBy, dmPeer, displayName: dmPeer?.displayName ?? name, memberCount: members.size },
      unreadCount: messages.filter(({ senderId, createdAt }) => senderId !== own && createdAt > readAt).length,
      lastMessage: messages.at(-1) ?? null,
      ...(type !== 'dm' && { keyEpoch, ...keys }),
    } as WireRoom;
  }

  /** What everybody may know. */
  describe({ id, username, displayName, publicKeyJwk }: Account) {
    return { id, username, displayName, publicKeyJwk, online: this.channel.sockets.adapter.rooms.has(id) };
  }
}
