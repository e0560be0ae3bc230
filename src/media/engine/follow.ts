import { clamp } from '../../core/tools/clamp';
import { type PendingRemoteSync, remotePosition } from './remoteSync';
import { canSeek, isLive, isLoaded, type SeekFacts } from './seeking';

export type PlayerFacts = SeekFacts &
  Pick<HTMLMediaElement, 'currentTime' | 'paused' | 'ended' | 'playbackRate' | 'seeking' | 'readyState'>;

/**
 * Why the player is compared with the party: the party is somewhere else than before, or the player has just opened the
 * track; the party's record came once more; a regular check; or one of the beats between, which never jump.
 */
export type Occasion = 'moved' | 'record' | 'check' | 'beat';

/** What earlier steps leave to the next. */
export interface FollowMemory {
  /** What the last seek took that had to load its place. */
  seekSeconds: number;
  /** The player is on its way to a place, and nobody sees or hears it until it gets there. */
  arrival: Arrival | null;
  /** Jumps that nobody asked for become rarer: on a line that can't keep up, each would cost what has been loaded. */
  nextJumpAt: number;
  jumpPauseMs: number;
}

interface Arrival {
  /** How far ahead of the party it aims. Null where there is nothing to learn from it. */
  leadSeconds: number | null;
  /** Where it arrives too late, it may jump on at once: a little more waiting, and then it is with the others. */
  mayJumpOn: boolean;
}

export interface Correction {
  seekTo?: number;
  /** 0 while it waits for the party. */
  playbackRate?: number;
  /** Then the party is there. A player that stands still doesn't report the time. */
  waitMs?: number;
  transport?: 'play' | 'pause';
}

const OPENING: Arrival = { leadSeconds: null, mayJumpOn: true };
export const NEW_FOLLOWER: FollowMemory = { seekSeconds: 0, arrival: OPENING, nextJumpAt: 0, jumpPauseMs: 0 };

/** Between two records, a party's position changes by more than this only when somebody moves it. */
const MOVE_SEC = 0.5;
/** In a player that runs, a larger distance is worth a jump. A smaller one is played away. */
const RUNNING_TOLERANCE_SEC = 1.5;
/** In one that stands still anyway, nobody notices a jump. */
const STILL_TOLERANCE_SEC = 0.3;
/** Unless it has to load the place: then a jump costs about a second. */
const LOADING_TOLERANCE_SEC = 0.5;
/** Players go on only when they have something to spare. */
const SPARE_SEC = 1;
/** As much as nobody hears. */
const MAX_RATE_SHARE = 0.06;
const RATE_STEP = 0.01;
/** The last of a distance is played away more gently: in about this time. */
const CLOSING_SEC = 4;
/** Between the two, a player is left as it is: at the party's rate, or on its way to it. */
const [CLOSED_SEC, OPEN_SEC] = [0.02, 0.08];
const LONGEST_SEEK_SEC = 5;
const [FIRST_JUMP_PAUSE_MS, LONGEST_JUMP_PAUSE_MS] = [5000, 60_000];
const HAVE_FUTURE_DATA = 3;

/** What a newer record means for the player. Without one before it, the player has been elsewhere. */
export function occasionOf(remote: PendingRemoteSync, before: PendingRemoteSync | null, now: number): Occasion {
  const isMoved = !before || Math.abs(remotePosition(remote, now) - remotePosition(before, now)) > MOVE_SEC;
  return isMoved ? 'moved' : 'record';
}

/** What the player forgets when it opens a track. How long seeks take is the line's doing. */
export function openTrack({ seekSeconds }: FollowMemory): FollowMemory {
  return { ...NEW_FOLLOWER, seekSeconds };
}

interface Comparison {
  /** It has metadata. */
  player: PlayerFacts;
  /** The track comes from another host than the own server. */
  isOutside: boolean;
  remote: PendingRemoteSync;
  occasion: Occasion;
  memory: FollowMemory;
  now: number;
}

/** What brings a player to where the party is, unnoticed where that can be done. */
export function follow({ player, isOutside, remote, occasion, memory: before, now }: Comparison): {
  correction: Correction;
  memory: FollowMemory;
} {
  const position = Math.min(remotePosition(remote, now), player.duration || Number.POSITIVE_INFINITY);
  const behind = position - player.currentTime;
  const canPlay = !player.seeking && player.readyState >= HAVE_FUTURE_DATA;
  const arrived = canPlay && occasion !== 'moved' ? before.arrival : null;
  const seekSeconds = learnSeekTime(before.seekSeconds, arrived, remote, behind);
  const memory = canPlay ? { ...before, seekSeconds, arrival: null } : before;
  // Where a seek took less than the last one, the player is there early, and nobody has seen it go on yet.
  const hasJustArrived = arrived !== null && behind < -STILL_TOLERANCE_SEC;
  const isEarly = remote.playing && behind < -CLOSED_SEC && (hasJustArrived || player.playbackRate === 0);

  const mustJump = (): boolean => {
    const distance = Math.abs(behind);
    if (occasion === 'moved') return distance > STILL_TOLERANCE_SEC;
    if (!canPlay) return false;
    if (arrived?.mayJumpOn && behind > (isReady(player, position) ? STILL_TOLERANCE_SEC : LOADING_TOLERANCE_SEC))
      return true;
    if (occasion === 'beat' || isEarly) return false;
    // A player at its end stands still too, but waits there for the others.
    const isStill = occasion === 'record' && (!remote.playing || (player.paused && !player.ended));
    return distance > (isStill ? STILL_TOLERANCE_SEC : RUNNING_TOLERANCE_SEC) && (isStill || now >= before.nextJumpAt);
  };
  const jump = mustJump() && aim(player, remote, position, memory.seekSeconds, occasion !== 'beat');
  const seekTo = jump && canSeek(player, jump.seekTo, isOutside) ? jump.seekTo : undefined;

  const isRecord = occasion === 'moved' || occasion === 'record';
  const mustStart = remote.playing && player.paused && (Boolean(jump) || (isRecord && !player.ended));
  const mustStop = isRecord && !remote.playing && !player.paused;
  const mayHurry = seekTo === undefined && canPlay && remote.playing && !player.paused && !isLive(player, isOutside);
  const mustWait = mayHurry && isEarly;
  const share = mayHurry ? closingShare(player, remote, behind) : 0;
  const playbackRate = mustWait ? 0 : remote.playbackRate * (1 + share);

  return {
    correction: {
      ...(seekTo !== undefined && { seekTo }),
      ...(Math.abs(player.playbackRate - playbackRate) > RATE_STEP / 2 && { playbackRate }),
      ...(mustWait && { waitMs: (-behind / remote.playbackRate) * 1000 }),
      ...(mustStart && { transport: 'play' }),
      ...(mustStop && { transport: 'pause' }),
    },
    memory: jump && seekTo !== undefined ? rememberSeek(memory, jump.arrival, occasion, now) : memory,
  };
}

function isReady(player: PlayerFacts, position: number): boolean {
  return isLoaded(player, position) && isLoaded(player, Math.min(position + SPARE_SEC, player.duration));
}

/** The distance that is left tells how much longer the seek took than it was thought to. */
function learnSeekTime(known: number, arrived: Arrival | null, remote: PendingRemoteSync, behind: number): number {
  if (!remote.playing || !arrived || arrived.leadSeconds === null) return known;
  return clamp(arrived.leadSeconds + behind / remote.playbackRate, 0, LONGEST_SEEK_SEC);
}

/** Where to seek, so that the player is with the party when the seek has finished. */
function aim(
  player: PlayerFacts,
  remote: PendingRemoteSync,
  position: number,
  seekSeconds: number,
  mayJumpOn: boolean,
): { seekTo: number; arrival: Arrival } {
  if (!remote.playing || isReady(player, position)) {
    return { seekTo: position, arrival: { leadSeconds: null, mayJumpOn } };
  }
  const ahead = position + seekSeconds * remote.playbackRate;
  // At the very end the player would report it before the party gets there.
  const leadSeconds = ahead < player.duration ? seekSeconds : 0;
  return { seekTo: leadSeconds ? ahead : position, arrival: { leadSeconds, mayJumpOn } };
}

/** What is remembered of a seek that begins now. */
function rememberSeek(memory: FollowMemory, arrival: Arrival, occasion: Occasion, now: number): FollowMemory {
  if (occasion === 'moved') return { ...memory, arrival, nextJumpAt: 0 };
  if (occasion === 'beat') return { ...memory, arrival };
  const isSoon = now < memory.nextJumpAt + LONGEST_JUMP_PAUSE_MS;
  const jumpPauseMs = isSoon ? Math.min(memory.jumpPauseMs * 2, LONGEST_JUMP_PAUSE_MS) : FIRST_JUMP_PAUSE_MS;
  return { ...memory, arrival, jumpPauseMs, nextJumpAt: now + jumpPauseMs };
}

/** By what share of the party's rate to play faster, or slower where it is below 0. */
function closingShare(player: PlayerFacts, remote: PendingRemoteSync, behind: number): number {
  const isClosing = Math.abs(player.playbackRate / remote.playbackRate - 1) > RATE_STEP / 2;
  if (Math.abs(behind) < (isClosing ? CLOSED_SEC : OPEN_SEC)) return 0;
  const steps = Math.max(1, Math.round(Math.abs(behind) / CLOSING_SEC / RATE_STEP));
  return Math.sign(behind) * Math.min(steps * RATE_STEP, MAX_RATE_SHARE);
}
