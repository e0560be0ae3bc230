import type { RepeatMode } from '../../../protocol/media/party';
import { linkOf, type MediaPlayerState, type MediaTrack, type StateChange } from './playerState';
import { selectEntry } from './queue';

export interface RemotePlaybackSync {
  playing: boolean;
  /** Where the party expects playback to be now. */
  targetTime: number;
  /** The position at `updatedAtMs`, which is a time of the local clock. */
  baseTime?: number;
  updatedAtMs?: number;
  playbackRate?: number;
  repeat?: RepeatMode;
}

/** A remote playback that can be applied at any later time. */
export type PendingRemoteSync = Required<Omit<RemotePlaybackSync, 'targetTime' | 'repeat'>>;

export type ElementFacts = Pick<HTMLMediaElement, 'currentTime' | 'duration' | 'paused' | 'ended' | 'playbackRate'>;

export interface Correction {
  seekTo?: number;
  playbackRate?: number;
  transport?: 'play' | 'pause';
}

/** While a track loads nobody hears a jump; later a small difference is the lesser evil. */
export const LOADING_TOLERANCE_SEC = 0.3;
export const RUNNING_TOLERANCE_SEC = 0.75;
const RATE_TOLERANCE = 0.01;

const finiteOr = (value: number | undefined, fallback: number) =>
  value !== undefined && Number.isFinite(value) ? value : fallback;

export function toPendingSync(remote: RemotePlaybackSync, now: number): PendingRemoteSync {
  return {
    playing: remote.playing,
    baseTime: Math.max(0, finiteOr(remote.baseTime, finiteOr(remote.targetTime, 0))),
    updatedAtMs: finiteOr(remote.updatedAtMs, now),
    playbackRate: remote.playbackRate || 1,
  };
}

function remotePosition(remote: PendingRemoteSync, now: number): number {
  const elapsed = remote.playing ? Math.max(0, now - remote.updatedAtMs) / 1000 : 0;
  return remote.baseTime + elapsed * remote.playbackRate;
}

/** What a remote record does to the state, and whether the element must load anew. */
export function receiveRemoteState(
  state: MediaPlayerState,
  queue: readonly MediaTrack[],
  index: number,
  remote: RemotePlaybackSync,
): { change: StateChange; isNewTrack: boolean } {
  const [track, local] = [queue[index], state.currentTrack];
  const currentTime = Math.max(0, finiteOr(remote.targetTime, 0));
  const shared = {
    playbackRate: remote.playbackRate || 1,
    repeat: remote.repeat ?? state.repeat,
    // No element reports for an embedded player.
    ...(track?.embedUrl && { playing: remote.playing, currentTime }),
  };
  if (!track || !local || !isSameTrack(track, local)) {
    return { change: { ...selectEntry(queue, index), currentTime, ...shared }, isNewTrack: true };
  }
  // What this device has found out or chosen stays: the proxy, a picture, an embedded player's quality.
  const merged: MediaTrack = {
    ...track,
    src: local.usingProxy ? local.src : track.src,
    originalSrc: linkOf(local),
    usingProxy: local.usingProxy,
    kind: state.videoHeight > 0 ? 'video' : track.kind,
    embedUrl: local.embedUrl,
  };
  const mergedQueue = queue.map((entry) => (entry === track ? merged : entry));
  return { change: { queue: mergedQueue, currentIndex: index, currentTrack: merged, ...shared }, isNewTrack: false };
}

/** What brings an element with metadata in step. */
export function correct(element: ElementFacts, remote: PendingRemoteSync, now: number, tolerance: number): Correction {
  const target = Math.min(remotePosition(remote, now), element.duration || Number.POSITIVE_INFINITY);
  const mustSeek = Math.abs(element.currentTime - target) > tolerance;
  // Told to play, an element at its end would begin again while the others finish.
  const mustStart = remote.playing && element.paused && (mustSeek || !element.ended);
  const mustStop = !remote.playing && !element.paused;
  return {
    ...(mustSeek && { seekTo: target }),
    ...(Math.abs(element.playbackRate - remote.playbackRate) > RATE_TOLERANCE && { playbackRate: remote.playbackRate }),
    ...(mustStart && { transport: 'play' }),
    ...(mustStop && { transport: 'pause' }),
  };
}

function isSameTrack(one: MediaTrack, other: MediaTrack): boolean {
  return one.id === other.id && linkOf(one) === linkOf(other) && !one.embedUrl === !other.embedUrl;
}
