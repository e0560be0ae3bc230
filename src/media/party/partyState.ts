import type { VoiceParticipant } from '../../../protocol/calls';
import {
  type ControlMode,
  canControl,
  type WatchParty,
  type WatchPartyChatMessage,
  type WatchPartyMember,
} from '../../../protocol/media/party';
import { type ServerClock, UNKNOWN_CLOCK } from './serverClock';

/** The one status line. It never times out. */
export interface PartyNotice {
  kind: 'ok' | 'err';
  text: string;
}

export interface PartyUploadProgress {
  fileName: string;
  /** 0 to 100. */
  pct: number;
}

export interface PartyYouTubeError {
  code: number;
  videoId: string;
  message: string;
}

export interface PartyVoiceState {
  joined: boolean;
  /** Also while a lost connection is on its way back: nobody hears this device then. */
  connecting: boolean;
  muted: boolean;
  deafened: boolean;
  noiseSuppression: boolean;
  /** Percent by user id; 100 when absent. */
  peerVolumes: Record<string, number>;
  error: string | null;
  /** Only while this device is in the channel. Screens take `selectVoiceList`. */
  liveParticipants: VoiceParticipant[];
}

/** What screens write with `setView`. It lives here so that it survives other screens and a change of layout. */
export interface PartyView {
  isCompactLayout: boolean;
  compactTab: 'player' | 'voice' | 'chat';
  newPartyName: string;
  newPartyMode: ControlMode;
  chatText: string;
  linkText: string;
  isInviting: boolean;
  inviteSearch: string;
  confirmation: 'close' | 'clear' | null;
  floatingCollapsed: boolean;
  /** The drift correction waits while it is set. */
  seekBarHeld: boolean;
}

export interface PartyState extends PartyView {
  userId: string;
  /** Without its chat. */
  party: WatchParty | null;
  chat: WatchPartyChatMessage[];
  hasNewChat: boolean;
  notice: PartyNotice | null;
  serverClock: ServerClock;
  creating: boolean;
  /** Left or closed here, while the server doesn't know of it yet. */
  leavingIds: readonly string[];
  /** A link waits for its acknowledgement, or files are being uploaded. */
  adding: boolean;
  upload: PartyUploadProgress | null;
  autoplayBlocked: boolean;
  /** The number of the record during which this device alone is paused. */
  heldSeq: number | null;
  /** Where this person's last seek leads, and the record that will say so. It is forgotten soon after. */
  seek: { to: number; seq: number } | null;
  /** The video that YouTube's player shows; null for any other track. */
  youTubeVideoId: string | null;
  youTubeTime: number;
  /** 0 until known. */
  youTubeDuration: number;
  youTubeError: PartyYouTubeError | null;
  youTubeServerLoading: boolean;
  voice: PartyVoiceState;
}

/** What ends with the open party. */
export const NO_PARTY = {
  party: null,
  chat: [],
  hasNewChat: false,
  adding: false,
  upload: null,
  autoplayBlocked: false,
  heldSeq: null,
  seek: null,
  compactTab: 'player',
  chatText: '',
  linkText: '',
  isInviting: false,
  inviteSearch: '',
  confirmation: null,
  floatingCollapsed: false,
  seekBarHeld: false,
} satisfies Partial<PartyState>;

export const NO_YOUTUBE = {
  youTubeVideoId: null,
  youTubeTime: 0,
  youTubeDuration: 0,
  youTubeError: null,
  youTubeServerLoading: false,
} satisfies Partial<PartyState>;

export const INITIAL_PARTY_STATE: PartyState = {
  ...NO_PARTY,
  ...NO_YOUTUBE,
  userId: '',
  notice: null,
  serverClock: UNKNOWN_CLOCK,
  creating: false,
  leavingIds: [],
  isCompactLayout: false,
  newPartyName: '',
  newPartyMode: 'all',
  voice: {
    joined: false,
    connecting: false,
    muted: false,
    deafened: false,
    noiseSuppression: true,
    peerVolumes: {},
    error: null,
    liveParticipants: [],
  },
};

export const selectIsHost = ({ party, userId }: PartyState): boolean => party !== null && party.hostUserId === userId;

/** Paused on this device alone, while the others go on. Nobody needs the host's leave to join them again. */
export const selectIsHeld = ({ party, heldSeq }: PartyState): boolean =>
  party?.playback.playing === true && party.playback.seq === heldSeq;

/** Where a seek leads that isn't answered yet: until then the players stay at the old place. Null without one. */
export const selectSeekTarget = ({ party, seek }: PartyState): number | null =>
  party && seek && party.playback.seq < seek.seq ? seek.to : null;

/** What the play key shows. */
export const selectShowsPlaying = (state: PartyState): boolean =>
  state.party?.playback.playing === true && !selectIsHeld(state);

export const selectCanControl = ({ party, userId }: PartyState): boolean => party !== null && canControl(party, userId);

/** While the host is away or can't play the track, the server takes its end from anybody. */
export const selectReportsEnds = (state: PartyState): boolean =>
  selectCanControl(state) ||
  state.party?.members.some(({ isHost, online, cannotPlay }) => isHost && (!online || cannotPlay)) === true;

export const selectOwnMember = ({ party, userId }: PartyState): WatchPartyMember | undefined =>
  party?.members.find((member) => member.userId === userId);

export const selectPauseRequestCount = ({ party }: PartyState): number =>
  party?.members.filter(({ pauseRequested }) => pauseRequested).length ?? 0;

export const selectVoiceList = ({ party, voice }: PartyState): VoiceParticipant[] =>
  party && voice.liveParticipants.length === 0 ? party.voiceParticipants : voice.liveParticipants;

/** What the list of members shows of somebody's voice. */
export function voiceOfMember(member: WatchPartyMember, voiceList: VoiceParticipant[]) {
  const entry = voiceList.find(({ userId }) => userId === member.userId);
  return {
    inVoice: entry !== undefined || member.inVoice,
    // The member's own flags are only as new as the last party state.
    speaking: entry?.speaking ?? member.voiceSpeaking,
    muted: entry?.muted ?? member.voiceMuted,
    deafened: entry?.deafened ?? member.voiceDeafened,
  };
}
