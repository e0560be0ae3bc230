import type { RepeatMode } from '../../../protocol/media/party';
import { linkOf, type MediaPlayerState, type MediaTrack, type StateChange } from './playerState';
import { selectEntry } from './queue';

export interface RemotePlaybackSync {
  playing: boolean;
  /** Where the party expects playback to be now. */
  targetTime: number;
  /** The position at `updatedAtMs`, which is a time of `steadyNow`. */
  baseTime?: number;
  updatedAtMs?: number;
  playbackRate?: number;
  repeat?: RepeatMode;
}

/** A remote playback that can be applied at any later time. */
export type PendingRemoteSync = Required<Omit<RemotePlaybackSync, 'targetTime' | 'repeat'>>;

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

/** Where the party is at that time of the local clock, past the track's end too. */
export function remotePosition(remote: PendingRemoteSync, now: number): number {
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

function isSameTrack(one: MediaTrack, other: MediaTrack): boolean {
  return one.id === other.id && linkOf(one) === linkOf(other) && !one.embedUrl === !other.embedUrl;
}
