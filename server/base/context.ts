import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import type { AppUpdateInfo } from '../../protocol/release';
import type { CallList } from './callList';
import type { Database } from './database';
import type { Events } from './events';
import type { Hooks } from './hooks';
import type { SentBytes } from './sentBytes';
import type { Vault } from './vault';

export interface ServerSettings {
  /** 0 or none takes a free one. */
  port?: number;
  /** Everything the server keeps lies in here. */
  dataFolder: string;
  /** Grants the developer role. Without a code nobody gets it. */
  devCode?: string;
  /** The Telegram bot that imports stickers, and its Bot API, until a developer stores others. */
  botToken?: string;
  botApiUrl?: string;
  /** The cloud disk's API and its sign-in service: the provider's own unless others are named. */
  cloudDiskApiUrl?: string;
  cloudDiskOAuthUrl?: string;
  /** Keys of the AI provider and of its speech recognition, until a developer stores others. */
  aiApiKey?: string;
  aiWhisperApiKey?: string;
  /** How long the AI provider may take for any answer, in place of the usual limits. */
  aiTimeoutMs?: number;
  tls?: { cert: string | Buffer; key: string | Buffer };
  /** The folder of the built client. */
  page?: string;
  /** That of the build before: pages that were open during an update still fetch their screens from it. */
  earlierPage?: string;
  /** The folder of the update files: "updates" in the data folder unless another is named. */
  updatesFolder?: string;
  /** Fields that replace those of the built client's release record. */
  overrideRelease?: () => AppUpdateInfo;
  /** Work that one password check takes, as scrypt's N: a power of two. */
  passwordCost?: number;
  /** What may wait for one device that doesn't read it. */
  maxUnsentBytes?: number;
  /** How long a request may stop in the middle before its connection is dropped. */
  maxSilenceMs?: number;
  /** Hosts that are fetched for users although they aren't on the public internet. */
  mediaHosts?: string[];
  /** The program that finds YouTube's streams: "yt-dlp" unless another is named. */
  ytDlp?: string;
  /** The IP addresses of a host whose media or title is fetched; the system's DNS unless given. */
  resolveHost?: (host: string) => Promise<string[]>;
  now?: () => number;
  /** From 0 to 1. Decides whether a room bot speaks up unasked. */
  random?: () => number;
}

/** What every part of the server gets to work with. */
export interface Server {
  settings: ServerSettings;
  database: Database;
  http: FastifyInstance;
  events: Events;
  calls: CallList;
  hooks: Hooks;
  vault: Vault;
  sentBytes: SentBytes;
  now: () => number;
  coldStorage?: ColdStorage;
}

/** Where attachments may be kept in place of the upload folder. They keep their names and their rights. */
export interface ColdStorage {
  /** A message of the type "file" names this attachment. */
  offer(name: string): void;
  fileRemoved(): void;
  /** Answers a reader of a file that it holds. Undefined for a file that lies in the upload folder. */
  send(name: string, request: FastifyRequest, reply: FastifyReply): Promise<FastifyReply> | undefined;
}

/** One part of the server: brings its tables, routes and events. */
export type Ability = (server: Server) => void;

/** Who acts, as the token says. */
export interface Caller {
  id: string;
  /** One for each sign-in. */
  session: string;
}
