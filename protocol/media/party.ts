import type { VoiceParticipant } from '../calls';
import type { EmbedProvider, MediaKind } from './links';

/** Times are milliseconds of the server's clock; positions and durations are seconds. */

export const MAX_PARTY_NAME_LENGTH = 60;
export const MAX_PARTY_CHAT_TEXT = 2000;
export const MAX_PARTY_CHAT_LINES = 200;
export const MAX_MEDIA_LINK_LENGTH = 2000;
export const MIN_PLAYBACK_RATE = 0.5;
export const MAX_PLAYBACK_RATE = 2;

/** Tracks under this path are the server's own files, loaded with the token. */
export const PARTY_MEDIA_PREFIX = '/api/watch-party/';
export const DEMO_TRACK_PATH = `${PARTY_MEDIA_PREFIX}demo/ambient.wav`;
export const DEMO_TRACK_SECONDS = 12;

export type ControlMode = 'all' | 'host_only';
export type RepeatMode = 'off' | 'all' | 'one';

export interface WatchParty {
  id: string;
  name: string;
  hostUserId: string;
  controlMode: ControlMode;
  /** In the order of joining. */
  members: WatchPartyMember[];
  invitedUserIds: string[];
  queue: WatchPartyTrack[];
  playback: WatchPartyPlayback;
  /** Only in the answers to creating, joining and "wp:join-socket". */
  chat?: WatchPartyChatMessage[];
  voiceParticipants: VoiceParticipant[];
}

export interface WatchPartyMember {
  userId: string;
  username: string;
  displayName: string;
  avatarUrl: string;
  frameId: string;
  /** Has the party open on some device. */
  online: boolean;
  isHost: boolean;
  pauseRequested: boolean;
  /** The current track can't be opened on the member's device. Other servers don't tell. */
  cannotPlay: boolean;
  inVoice: boolean;
  voiceSpeaking: boolean;
  voiceMuted: boolean;
  voiceDeafened: boolean;
}

export interface WatchPartyTrack {
  id: string;
  title: string;
  artist: string;
  kind: MediaKind;
  /** A web address, or a path under `PARTY_MEDIA_PREFIX`. */
  src: string;
  originalSrc: string;
  embedProvider?: EmbedProvider;
  embedUrl?: string;
  youtubeVideoId?: string;
  /** 0 until known. */
  duration: number;
  addedByUserId: string;
  addedByName: string;
  /** The title is a placeholder, and the server is looking for the real one. */
  titleResolving: boolean;
}

export interface WatchPartyPlayback {
  playing: boolean;
  /** The position at `updatedAtMs`. */
  baseTime: number;
  updatedAtMs: number;
  playbackRate: number;
  /** Rises by one with every change of this record, and with nothing else. */
  seq: number;
  /** -1 when nothing is selected. */
  currentIndex: number;
  currentTrackId: string | null;
  repeat: RepeatMode;
  lastActorName: string;
}

export interface WatchPartyChatMessage {
  id: string;
  kind: 'system' | 'user';
  text: string;
  senderId: string;
  senderUsername: string;
  senderDisplayName: string;
  createdAt: number;
}

export interface WatchPartyState {
  party: WatchParty;
  /** 0 when the server didn't say. */
  serverNowMs: number;
}

export interface WatchPartyLobby {
  rooms: { id: string; name: string; memberCount: number; queueCount: number; currentTitle: string }[];
  invites: { id: string; name: string; hostName: string; memberCount: number; controlMode: ControlMode }[];
}

export interface WatchPartyInvite {
  partyId: string;
  inviterId: string;
  inviterName: string;
  hostName: string;
  partyName: string;
}

export interface WatchPartyUpload {
  url: string;
  title: string;
  kind: MediaKind;
  fileName: string;
}

/** What both sides tell somebody without control. */
export const NO_CONTROL = 'В режиме «Только хост» управлять может только хост (запросите паузу)';

export function canControl(party: Pick<WatchParty, 'controlMode' | 'hostUserId'>, userId: string): boolean {
  return party.controlMode === 'all' || party.hostUserId === userId;
}

/** Where playback stands at that time of the server's clock. A `cap` above 0 is the track's duration. */
export function positionAt(playback: WatchPartyPlayback, serverNowMs: number, cap = 0): number {
  if (!playback.playing) return playback.baseTime;
  const elapsed = Math.max(0, serverNowMs - playback.updatedAtMs) / 1000;
  const position = playback.baseTime + elapsed * playback.playbackRate;
  return cap > 0 ? Math.min(cap, position) : position;
}
