import type { Acknowledge, Pressed } from '../events';
import type { MediaKind } from './links';
import type { ControlMode, WatchPartyChatMessage, WatchPartyInvite, WatchPartyState, WatchPartyTrack } from './party';

export type PlaybackAction =
  | ({ action: 'play' | 'pause' | 'seek'; currentTime: number } & Partial<SeenRecord>)
  | { action: 'next' | 'prev' | 'repeat' }
  | TrackEnded
  | ({ action: 'select'; index: number; autoPlay?: boolean } & MeantTrack)
  | { action: 'rate'; playbackRate: number };

/** Somebody else may have changed the queue since its indexes were seen. Then the track's id tells which one is meant. */
export interface MeantTrack {
  trackId?: string;
}

/** What the sender saw. By the time it arrives, the track may have ended, or somebody else may have moved the film. */
export interface SeenRecord {
  expectedSeq: number;
  expectedTrackId: string | null;
}

/** Every member with control reports the same end: the record that each one held tells repeats from a new end. */
export interface TrackEnded extends SeenRecord {
  action: 'next';
  fromEnded: true;
  expectedIndex?: number;
}

/** A pasted link has only `url`. The server decides everything else about a track. */
export interface NewPartyTrack {
  url: string;
  title?: string;
  artist?: string;
  kind?: MediaKind;
  uploadedFileName?: string;
  duration?: number;
}

type PartyEvent<Payload = object, Answer = object> = (
  payload: { partyId: string } & Payload,
  acknowledge?: Acknowledge<Answer>,
) => void;

export interface PartyEventsFromClient {
  /** After opening a party, and after every reconnection. */
  'wp:join-socket': PartyEvent<object, WatchPartyState>;
  'wp:leave-socket': PartyEvent;
  'wp:playback:action': PartyEvent<PlaybackAction>;
  /** From every member whose player can't open the current track. Other servers may not know it. */
  'wp:track:failed': PartyEvent<SeenRecord>;
  'wp:queue:add': PartyEvent<{ track: NewPartyTrack; autoPlay: boolean }, { track: WatchPartyTrack }>;
  'wp:queue:move': PartyEvent<{ from: number; to: number } & MeantTrack>;
  'wp:queue:remove': PartyEvent<{ trackId: string }>;
  'wp:queue:clear': PartyEvent;
  'wp:track:update-title': PartyEvent<{ trackId: string; title: string; artist?: string; duration?: number }>;
  'wp:pause-request:toggle': PartyEvent<Pressed>;
  'wp:pause-request:fulfill': PartyEvent<{ targetUserId?: string; dismissOnly?: boolean }>;
  'wp:transfer-host': PartyEvent<{ targetUserId: string }>;
  'wp:mode:set': PartyEvent<{ controlMode: ControlMode }>;
  'wp:chat:send': PartyEvent<{ text: string }>;
}

export interface PartyEventsToClient {
  /**
   * After every change, to all devices of all members; quick changes of a long queue share one. Who has left gets a last
   * one, which no longer lists them.
   */
  'wp:state': (state: WatchPartyState) => void;
  /** Only to the devices that have the party open. */
  'wp:chat:message': (payload: { partyId: string; message: WatchPartyChatMessage }) => void;
  'wp:invite': (invite: WatchPartyInvite) => void;
  'wp:closed': (payload: { partyId: string }) => void;
}
