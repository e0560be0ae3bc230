import { clamp } from '../../core/tools/clamp';
import { PLAYER_STATE } from '../youtube/driver';

/** A place nearby is mostly loaded, so it takes less to get there. */
type Reach = 'near' | 'far';

export interface DriftMemory {
  /** What the last seek took, until the player went on. */
  seekSeconds: Record<Reach, number>;
  /** The last seek, until the player has gone on. */
  underWay: Reach | null;
  /** At the last check. */
  behind: number;
  /** Small distances take seeks that can be heard, so those become rarer while nobody acts. */
  nextSmallSeekAt: number;
  pauseMs: number;
}

const NEAR_SEC = 1.8;
/** Nobody notices less, and a seek hardly hits better. The player's speed only changes in large steps. */
const NOTICED_SEC = 0.4;
/** Where two checks differ more, the player stutters, and no seek would hit. */
const STEADY_SEC = 0.2;
const LONGEST_SEEK_SEC = 5;
const [FIRST_PAUSE_MS, LONGEST_PAUSE_MS] = [10_000, 5 * 60_000];

const UNDISTURBED = { behind: Number.NaN, nextSmallSeekAt: 0, pauseMs: FIRST_PAUSE_MS };
export const NEW_DRIFT: DriftMemory = { seekSeconds: { near: 0, far: 0 }, underWay: null, ...UNDISTURBED };

/** Somebody has acted: what seeks take is still known. */
export function restartDrift(memory: DriftMemory): DriftMemory {
  return { ...memory, ...UNDISTURBED };
}

/** By how much to aim ahead, so that the player is with the party when it goes on. */
export function leadFor(memory: DriftMemory, behind: number): { lead: number; underWay: Reach } {
  const underWay = Math.abs(behind) <= NEAR_SEC ? 'near' : 'far';
  return { lead: memory.seekSeconds[underWay], underWay };
}

/** The regular check of a player that should be where the party is. */
export function checkDrift(
  before: DriftMemory,
  { state, behind, now }: { state: number | null; behind: number; now: number },
): { memory: DriftMemory; mustSeek: boolean } {
  // Another seek would only begin the loading anew.
  if (state === PLAYER_STATE.buffering) return { memory: before, mustSeek: false };
  const isPlaying = state === PLAYER_STATE.playing;
  const memory = { ...(isPlaying ? learnSeekTime(before, behind) : before), behind };
  const distance = Math.abs(behind);
  if (distance > NEAR_SEC) return { memory, mustSeek: true };
  const isSteady = Math.abs(behind - before.behind) < STEADY_SEC;
  if (!isPlaying || !isSteady || distance < NOTICED_SEC || now < before.nextSmallSeekAt)
    return { memory, mustSeek: false };
  const pauseMs = Math.min(2 * before.pauseMs, LONGEST_PAUSE_MS);
  return { memory: { ...memory, nextSmallSeekAt: now + before.pauseMs, pauseMs }, mustSeek: true };
}

/** The distance that is left tells how much longer the seek took than it was thought to. */
function learnSeekTime(memory: DriftMemory, behind: number): DriftMemory {
  const { underWay, seekSeconds } = memory;
  if (!underWay) return memory;
  const taken = clamp(seekSeconds[underWay] + behind, 0, LONGEST_SEEK_SEC);
  return { ...memory, underWay: null, seekSeconds: { ...seekSeconds, [underWay]: taken } };
}
