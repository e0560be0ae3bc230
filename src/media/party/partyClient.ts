import type { StoreApi } from 'zustand/vanilla';
import type { PlaybackAction } from '../../../protocol/media/partyEvents';
import type { PartyState, PartyView } from './partyState';
import type { WatchPartyControlHandle } from './partyStatus';

export interface PartyMembership {
  /** With the form's `newPartyName` and `newPartyMode`. */
  createParty(): Promise<void>;
  /** Does nothing for a blank id or the open party. */
  joinParty(partyId: string): Promise<void>;
  declineInvite(partyId: string): Promise<void>;
  inviteFriendToParty(userId: string): Promise<void>;
  leaveParty(): Promise<void>;
  closeParty(): Promise<void>;
}

export interface PartyRights {
  toggleControlMode(): void;
  transferHost(userId: string): void;
  togglePauseRequest(): void;
  fulfillPauseRequest(userId: string): void;
  /** Without a user, all requests. */
  dismissPauseRequest(userId?: string): void;
}

export interface PartyQueue {
  /** Adds `linkText`. A link that wasn't added comes back into it. */
  addLinkToPartyQueue(): Promise<void>;
  uploadFilesToParty(files: readonly File[]): Promise<void>;
  cancelUpload(): void;
  addDemoTrackToParty(): void;
  moveTrack(trackId: string, from: number, to: number): void;
  removeTrack(trackId: string): void;
  clearQueue(): void;
}

export interface PartyPlayback extends Omit<WatchPartyControlHandle, 'leaveParty'> {
  sendPlaybackAction(action: PlaybackAction): void;
  /** Seeks the party by that many seconds, within the track. */
  skip(seconds: number): void;
  getPartyCurrentTime(): number;
  resyncAfterAutoplayBlock(): void;
  /** For another sound on this device. The others go on, and so does this one with the next change of the record. */
  pauseHere(): void;
  /** Joins the others again after `pauseHere`. */
  resumeHere(): void;
  fallBackToServerStream(videoId: string, code?: number): Promise<void>;
  /** Where YouTube's player goes whenever such a track is current. Fit for a `ref`; another container loads it anew. */
  mountYouTube(container: HTMLElement | null): () => void;
}

export interface PartyVoice {
  joinPartyVoice(): Promise<void>;
  leavePartyVoice(): void;
  toggleVoiceMute(): void;
  toggleVoiceDeafen(): void;
  toggleNoiseSuppression(): void;
  setPeerVolume(userId: string, percent: number): void;
}

/** Watching together, above the layouts. No operation throws or needs `this`: a failure becomes the state's `notice`. */
export interface PartyClient extends PartyMembership, PartyRights, PartyQueue, PartyPlayback, PartyVoice {
  readonly store: StoreApi<PartyState>;
  setView(change: Partial<PartyView>): void;
  /** Clears the status line unless it shows a failure. */
  clearSuccessNotice(): void;
  loadPartyRooms(): Promise<void>;
  /** Keeps the lobby's lists fresh until the returned function is called. */
  followLobby(): () => void;
  /** Sends `chatText`. A line that wasn't sent comes back into it. */
  sendPartyChat(): Promise<void>;
}
