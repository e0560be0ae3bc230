/*
 * Describes what the pieces of a party's client work with: players, voice, sending and the clock
 * come in as `PartyParts`, and `PartyContext` adds the session, the store, the channel and the
 * display of errors. The event types at the end take each event's payload from the protocol and
 * leave out `partyId`, which the channel adds itself when it sends.
 */
import type { StoreApi } from 'zustand/vanilla';
import type { PartyEventsFromClient } from '../../../protocol/media/partyEvents';
import type { VoiceEngine } from '../../calls/session/VoiceEngine';
import type { WatchPartyState } from '../../core/native/shellWindow';
import type { Session } from '../../core/session/session';
import type { SendOnce } from '../../core/transfer/send';
import type { MediaPlayerEngine } from '../engine/MediaPlayerEngine';
import type { MediaAccess } from '../links/mediaAccess';
import type { CreateYouTubeDriver } from '../youtube/driver';
import type { PartyChannel } from './partyChannel';
import type { PartyState } from './partyState';

export type PartyEngine = Pick<
  MediaPlayerEngine,
  | 'getState'
  | 'subscribe'
  | 'getCurrentTime'
  | 'syncRemoteState'
  | 'checkRemotePosition'
  | 'setExternalSyncMode'
  | 'setExternalTransportHandler'
  | 'play'
  | 'pause'
  | 'clearQueue'
> & { getMediaElement(): Pick<HTMLMediaElement, 'readyState' | 'currentTime' | 'duration'> };

/** What a party needs besides the session. */
export interface PartyParts {
  engine: PartyEngine;
  access: MediaAccess;
  voice: Pick<VoiceEngine, 'store' | 'join' | 'leave' | 'toggleMute' | 'toggleDeafen' | 'clearProblem'>;
  createYouTubeDriver: CreateYouTubeDriver;
  send: SendOnce;
  reportToShell(state: WatchPartyState): void;
  /** The engine's time. A device's clock that is set anew must not move the film. */
  now(): number;
}

/** What the pieces of the party's client share. */
export interface PartyContext extends PartyParts {
  session: Session;
  store: StoreApi<PartyState>;
  channel: PartyChannel;
  showError(text: string): void;
}

export type PartyEventName = keyof PartyEventsFromClient;

/**
 * `Payload extends unknown` handles each member of a union by itself: `{ a; partyId } | { b;
 * partyId }` becomes `{ a } | { b }`. A plain `Omit` would keep only the keys that all members
 * share.
 */
type WithoutPartyId<Payload> = Payload extends unknown ? Omit<Payload, 'partyId'> : never;
export type PartyEventFields<Name extends PartyEventName> = WithoutPartyId<Parameters<PartyEventsFromClient[Name]>[0]>;
