import type { FastifyInstance } from 'fastify';
import type { CallList } from './callList';
import type { Database } from './database';
import type { Events } from './events';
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
  tls?: { cert: string | Buffer; key: string | Buffer };
  /** The folder of the built client. */
  page?: string;
  /** Compress the client's WebAssembly at the start, and not at its first request. */
  precompress?: boolean;
  /** Work that one password check takes, as scrypt's N: a power of two. */
  passwordCost?: number;
  /** Hosts that are fetched for users although they aren't on the public internet. */
  mediaHosts?: string[];
  /** The program that finds YouTube's streams: "yt-dlp" unless another is named. */
  ytDlp?: string;
  /** The IP addresses of a host whose media or title is fetched; the system's DNS unless given. */
  resolveHost?: (host: string) => Promise<string[]>;
  now?: () => number;
}

/** What every part of the server gets to work with. */
export interface Server {
  settings: ServerSettings;
  database: Database;
  http: FastifyInstance;
  events: Events;
  calls: CallList;
  vault: Vault;
  now: () => number;
}

/** One part of the server: brings its tables, routes and events. */
export type Ability = (server: Server) => void;

/** Who acts, as the token says. */
export interface Caller {
  id: string;
  /** One for each sign-in. */
  session: string;
}
