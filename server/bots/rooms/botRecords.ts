/*
 * Stores room bots in the database and tells which of them can take part. What makes up a bot is
 * spread over three tables: its account holds the name and public key, roomBots the persona and
 * the sealed values, and the room the current key epoch; one shared join puts them together as a
 * BotRow. Creating a bot makes the account first, then the membership, then the bot's own row, and
 * leaves it without a room secret. A row is a snapshot, so code that has waited reads it again and
 * compares generation and keyEpoch before it acts.
 */
import { randomBytes } from 'node:crypto';
import type { RoomBot, RoomBotPersona } from '../../../protocol/bots/roomBot';
import type { Server } from '../../base/context';
import { decoyHash } from '../../base/passwords';
import { createUser } from '../../people/users';
import { addMember } from '../../rooms/rooms';
import { countRemembered } from './memory';

/** The fields named "sealed…" are encrypted by the server's vault. */
export interface BotRow extends RoomBotPersona {
  /**
   * The id of the bot's account as well, so a message it sends carries this as senderId.
   */
  id: string;
  roomId: string;
  username: string;
  publicKeyJwk: string;
  /**
   * SQLite has no booleans: 1 is enabled, and botRecord turns it into a boolean for clients.
   */
  enabled: number;
  /**
   * The counterpart of publicKeyJwk. It stays here under the vault, while the account's own field
   * for a private key is left empty.
   */
  sealedPrivateKey: string;
  /** "" without one. */
  sealedSecret: string;
  /** The room's key epoch when the secret was handed over. */
  secretEpoch: number;
  /** The room's key epoch now. */
  keyEpoch: number;
  sealedTopic: string;
  /**
   * Raised first and wrapped at ten, so after a start at 0 it is the tenth message that brings
   * back 0 and has the topic named.
   */
  messagesSinceTopic: number;
  /**
   * By the server's clock in milliseconds, written before the model is asked. At 0 the bot counts
   * as rested.
   */
  lastAnswerAt: number;
  /** Grows with a pause, and when it has to forget: work that began before is dropped. */
  generation: number;
}

/**
 * The cascades do the cleaning up: deleting the account or the room removes the bot, and with it
 * its memory. The key of botMemory is the pair of message and bot, so several bots can remember
 * one message, each with its own row.
 */
export function createBotTables({ database }: Server): void {
  database.migrate('roomBots', [
    `CREATE TABLE roomBots (
       id TEXT PRIMARY KEY REFERENCES users ON DELETE CASCADE,
       roomId TEXT NOT NULL REFERENCES rooms ON DELETE CASCADE,
       traits TEXT NOT NULL,
       initiative TEXT NOT NULL,
       personaMode TEXT NOT NULL,
       characterSource TEXT NOT NULL,
       characterCard TEXT NOT NULL,
       enabled INTEGER NOT NULL DEFAULT 1,
       sealedPrivateKey TEXT NOT NULL,
       sealedSecret TEXT NOT NULL DEFAULT '',
       secretEpoch INTEGER NOT NULL DEFAULT 0,
       sealedTopic TEXT NOT NULL DEFAULT '',
       messagesSinceTopic INTEGER NOT NULL DEFAULT 0,
       lastAnswerAt INTEGER NOT NULL DEFAULT 0,
       generation INTEGER NOT NULL DEFAULT 0
     );
     CREATE INDEX roomBotsByRoom ON roomBots (roomId);
     -- A message that is deleted is forgotten too.
     CREATE TABLE botMemory (
       messageId TEXT NOT NULL REFERENCES messages ON DELETE CASCADE,
       botId TEXT NOT NULL REFERENCES roomBots ON DELETE CASCADE,
       createdAt INTEGER NOT NULL,
       sealedLine TEXT NOT NULL,
       PRIMARY KEY (messageId, botId)
     );
     CREATE INDEX botMemoryByTime ON botMemory (botId, createdAt);`,
  ]);
}

/**
 * Callers append their own WHERE. The name comes from the account and keyEpoch from the room, so a
 * renaming or a new key shows at the next read without touching roomBots.
 */
const BOTS = `
  SELECT roomBots.*, users.displayName AS name, username, publicKeyJwk, keyEpoch FROM roomBots
    JOIN users ON users.id = roomBots.id JOIN rooms ON rooms.id = roomId`;

/**
 * Reads afresh each time, which is what lets a caller notice a deletion, a pause or a new key that
 * came while it waited.
 */
export function findBot({ database }: Server, id: string): BotRow | undefined {
  return database.get<BotRow>(`${BOTS} WHERE roomBots.id = ?`, id);
}

/** In the order of creation. */
export function botsOfRoom({ database }: Server, roomId: string): BotRow[] {
  // The id is text, so the table still has SQLite's own rowid, which follows the order of
  // insertion.
  return database.all<BotRow>(`${BOTS} WHERE roomId = ? ORDER BY roomBots.rowid`, roomId);
}

/**
 * Loads the rows instead of counting in SQL, because being active depends on whether the vault
 * opens the secret.
 */
export function countBots(server: Server): { activeBots: number; totalBots: number } {
  const bots = server.database.all<BotRow>(BOTS);
  return { activeBots: bots.filter((bot) => isActive(server, bot)).length, totalBots: bots.length };
}

/** None unless it is the room's current one. */
export function roomSecretOf({ vault }: Server, bot: BotRow): string | undefined {
  // A rotation raises only the room's epoch: with secretEpoch 1 and keyEpoch 2 the old secret
  // isn't even opened.
  return bot.secretEpoch === bot.keyEpoch ? vault.open(bot.sealedSecret) : undefined;
}

export function isActive(server: Server, bot: BotRow): boolean {
  return bot.enabled === 1 && roomSecretOf(server, bot) !== undefined;
}

/**
 * What clients see of a bot. Sealed keys stay out; of the secret it tells only whether there is a
 * current one.
 */
export function botRecord(server: Server, bot: BotRow): RoomBot {
  const { id, name, username, publicKeyJwk, traits, initiative, personaMode, characterSource, characterCard } = bot;
  return {
    id,
    name,
    username,
    publicKeyJwk,
    traits,
    initiative,
    personaMode,
    characterSource,
    characterCard,
    enabled: bot.enabled === 1,
    hasRoomKey: roomSecretOf(server, bot) !== undefined,
    currentTopic: server.vault.open(bot.sealedTopic),
    totalObserved: countRemembered(server, id),
  };
}

/** Makes its account, which no password opens, a member of the room. Gives its id. */
export function createBot(
  server: Server,
  roomId: string,
  persona: RoomBotPersona,
  keys: { publicKeyJwk: string; privateKeyJwk: string },
): string {
  // The account has to exist first, since roomBots.id refers to it.
  const id = createUser(server, {
    username: `bot_${randomBytes(6).toString('hex')}`,
    displayName: persona.name,
    publicKeyJwk: keys.publicKeyJwk,
    encryptedPrivateKey: '',
    kdfSalt: '',
    kdfVersion: 0,
    verifierForm: 'authHash',
    verifier: decoyHash(server.settings.passwordCost),
  });
  server.database.run('UPDATE users SET isBot = 1 WHERE id = ?', id);
  addMember(server, roomId, id);
  // sealedSecret and secretEpoch keep their defaults, so the bot stays inactive until somebody
  // hands it the room's secret.
  server.database.run(
    `INSERT INTO roomBots (id, roomId, sealedPrivateKey, traits, initiative, personaMode, characterSource, characterCard)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    id,
    roomId,
    server.vault.seal(keys.privateKeyJwk),
    ...personaColumns(persona),
  );
  return id;
}

/** All but the name, which is the account's. */
export function storePersona({ database }: Server, id: string, persona: RoomBotPersona): void {
  // Leaves generation as it is, so storing a persona doesn't by itself drop an answer under way.
  database.run(
    'UPDATE roomBots SET traits = ?, initiative = ?, personaMode = ?, characterSource = ?, characterCard = ? WHERE id = ?',
    ...personaColumns(persona),
    id,
  );
}

/**
 * The order has to match the columns in both createBot and storePersona. All five are strings, so
 * the compiler wouldn't notice a swap.
 */
function personaColumns({ traits, initiative, personaMode, characterSource, characterCard }: RoomBotPersona): string[] {
  return [traits, initiative, personaMode, characterSource, characterCard];
}
