export const ROOM_BOT_LIMITS = {
  shortestName: 2,
  name: 32,
  traits: 600,
  characterSource: 120,
  characterCard: 2000,
} as const;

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
