import { readCount, readList, readName, readRecord, readText } from '../untrusted';

export const ROOM_BOT_LIMITS = {
  shortestName: 2,
  name: 32,
  traits: 600,
  characterSource: 120,
  characterCard: 2000,
} as const;

/** Each gets a card on the screen. Far more than a room may have. */
const MAX_LISTED_BOTS = 100;

export type PersonaMode = 'companion' | 'character';
export type Initiative = 'low' | 'normal' | 'high';

/** What a manager writes about a bot. */
export interface RoomBotPersona {
  name: string;
  traits: string;
  initiative: Initiative;
  personaMode: PersonaMode;
  characterSource: string;
  characterCard: string;
}

export const BLANK_PERSONA: RoomBotPersona = {
  name: '',
  traits: '',
  initiative: 'normal',
  personaMode: 'companion',
  characterSource: '',
  characterCard: '',
};

export interface RoomBot extends RoomBotPersona {
  id: string;
  username: string;
  /** False while paused. */
  enabled: boolean;
  /** It holds the room's current secret. */
  hasRoomKey: boolean;
  currentTopic?: string;
  /** How many messages it remembers. */
  totalObserved: number;
  /** JSON text of its P-256 public key. */
  publicKeyJwk: string;
}

export interface RoomBotList {
  bots: RoomBot[];
  serviceConfigured: boolean;
  maxBotsForUser: number;
}

/** Null without an id. The texts are cut to their limits: the server may be one that has none. */
export function normalizeRoomBot(input: unknown): RoomBot | null {
  const bot = readRecord(input) ?? {};
  const id = readText(bot.id);
  if (!id) return null;
  const readLimited = (field: 'name' | 'traits' | 'characterSource' | 'characterCard') =>
    readText(bot[field]).slice(0, ROOM_BOT_LIMITS[field]);
  return {
    id,
    name: readLimited('name'),
    username: readName(bot.username),
    // In doubt it reads the room, and the members are warned.
    enabled: bot.enabled !== false,
    hasRoomKey: bot.hasRoomKey === true,
    personaMode: bot.personaMode === 'character' ? 'character' : 'companion',
    characterSource: readLimited('characterSource'),
    characterCard: readLimited('characterCard'),
    traits: readLimited('traits'),
    initiative: bot.initiative === 'low' || bot.initiative === 'high' ? bot.initiative : 'normal',
    currentTopic: readText(bot.currentTopic),
    totalObserved: readCount(bot.totalObserved) ?? 0,
    publicKeyJwk: readText(bot.publicKeyJwk),
  };
}

export function normalizeRoomBotList(input: unknown): RoomBotList {
  const list = readRecord(input) ?? {};
  return {
    bots: readList(list.bots)
      .slice(0, MAX_LISTED_BOTS)
      .flatMap((entry) => normalizeRoomBot(entry) ?? []),
    serviceConfigured: list.serviceConfigured === true,
    maxBotsForUser: readCount(list.maxBotsForUser) ?? 1,
  };
}
