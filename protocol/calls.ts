/** The voice channel of a watch party is the call with this prefix and the party's id. */
export const PARTY_CALL_PREFIX = 'wp:';

/** What somebody in a call reports of themselves. */
export interface CallReport {
  /**
   * Each press of the call key has an id of its own. A device that comes back after a break repeats it, and rings nobody.
   * "" on servers that don't pass it on.
   */
  pressId: string;
  muted: boolean;
  deafened: boolean;
  noiseSuppression: boolean;
  speaking: boolean;
  video: boolean;
  screenSharing: boolean;
  /** Ids of the outgoing streams, "" when off: others tell camera and screen apart by them. */
  cameraStreamId: string;
  screenStreamId: string;
}

/** One device of a person in a call, or a voice bot. */
export interface VoiceParticipant extends CallReport {
  socketId: string;
  userId: string;
  username: string;
  displayName: string;
  avatarUrl: string;
  avatarOriginalUrl: string;
  /** "" for none. */
  frameId: string;
  isBot: boolean;
  /** "speaking", "thinking" or "". */
  botStatus: string;
}

/** Everybody who is in a call. */
export interface CallState {
  roomId: string;
  participants: VoiceParticipant[];
  /** The last one has hung up, so whoever comes back now calls anew. Otherwise it may be a line that broke. */
  isOver?: boolean;
}

/** Bots neither begin a call nor keep it going. */
export function callersIn(participants: readonly VoiceParticipant[]): VoiceParticipant[] {
  return participants.filter(({ isBot }) => !isBot);
}

/** The ids of the presses that brought people into the call. */
export function pressesIn(participants: readonly VoiceParticipant[]): string[] {
  return callersIn(participants).flatMap(({ pressId }) => pressId || []);
}

/** All that others in a call learn of an account through the signalling. */
export interface CallUser {
  id: string;
  username: string;
  displayName: string;
  avatarUrl: string;
}

export interface SessionSignal {
  type: 'offer' | 'answer';
  sdp: string;
  /** Which description of the other side came before. A connection's first offer has none. */
  inReplyTo?: string;
}

export interface CandidateSignal {
  type: 'candidate';
  candidate: {
    candidate?: string;
    sdpMid?: string | null;
    sdpMLineIndex?: number | null;
    usernameFragment?: string | null;
  };
}

export type CallSignal = SessionSignal | CandidateSignal;

export interface CallEventsFromClient {
  'voice:join': (payload: { roomId: string; user: CallUser } & Partial<CallReport>) => void;
  'voice:signal': (payload: { to: string; signal: CallSignal; fromUser?: CallUser }) => void;
  'voice:update-state': (payload: { roomId: string } & Partial<CallReport>) => void;
  /** Older pages send nothing with it. */
  'voice:leave': (payload?: { roomId: string; pressId: string }) => void;
}

/** What only those in a call get. Signals and departures name no room: a connection is in one call at most. */
export interface CallEventsToClient {
  /** The answer to each "voice:join": everybody else in the call. */
  'voice:existing-peers': (payload: { roomId: string; peers: VoiceParticipant[] }) => void;
  'voice:signal': (payload: { from: string; signal: CallSignal; fromUser?: CallUser }) => void;
  'voice:peer-left': (payload: { socketId: string }) => void;
}
