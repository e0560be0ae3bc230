import {
  positionAt,
  type RepeatMode,
  type WatchPartyPlayback,
  type WatchPartyTrack,
} from '../../../protocol/media/party';
import type { MeantTrack, PlaybackAction, SeenRecord } from '../../../protocol/media/partyEvents';
import { badRequest } from '../../base/refusal';

/** What a party plays. The functions here are pure, and give back the same object when nothing changes. */
export interface Timeline {
  queue: WatchPartyTrack[];
  playback: WatchPartyPlayback;
  /** The `seq` of the last record that moved the position. A track's end that was seen before it is stale. */
  movedAtSeq: number;
  /** The last track has played to its end, and nothing was started since. */
  hasEnded: boolean;
  /** Who can't play the current track. */
  failedUserIds?: string[];
}

/** Who causes a change, and when. */
export interface Cause {
  actorName: string;
  now: number;
}

/** Later in a track, "previous" goes back to its start. */
const RESTART_AFTER_SECONDS = 3;
/** Nobody gets further into a dead link. Whoever fails later, as after a reload, wants to go on from there. */
const LONGEST_DEAD_SECONDS = 5 * 60;

const NEXT_REPEAT = { off: 'all', all: 'one', one: 'off' } satisfies Record<RepeatMode, RepeatMode>;

export function emptyTimeline(now: number): Timeline {
  const playback: WatchPartyPlayback = {
    playing: false,
    baseTime: 0,
    updatedAtMs: now,
    playbackRate: 1,
    seq: 0,
    currentIndex: -1,
    currentTrackId: null,
    repeat: 'off',
    lastActorName: '',
  };
  return { queue: [], playback, movedAtSeq: 0, hasEnded: false };
}

export function currentTrack({ queue, playback }: Timeline): WatchPartyTrack | undefined {
  return queue[playback.currentIndex];
}

export function applyAction(timeline: Timeline, action: PlaybackAction, cause: Cause): Timeline {
  const { queue, playback } = timeline;
  const isSelected = Boolean(currentTrack(timeline));
  switch (action.action) {
    case 'play': {
      if (queue.length === 0) throw badRequest('Очередь пуста');
      if (!isSelected) return select(timeline, 0, true, cause);
      const write = timeline.hasEnded ? jump : record;
      return write(timeline, { playing: true, ...seenPosition(timeline, action) }, cause);
    }
    case 'pause':
      return isSelected ? record(timeline, { playing: false, ...seenPosition(timeline, action) }, cause) : timeline;
    case 'seek': {
      // Meant for a track that has ended since, it would throw everybody into the middle of the next.
      const { expectedTrackId = playback.currentTrackId } = action;
      const isMeant = isSelected && expectedTrackId === playback.currentTrackId;
      return isMeant ? jump(timeline, { baseTime: action.currentTime }, cause) : timeline;
    }
    case 'next':
      return 'fromEnded' in action ? endTrack(timeline, action, cause) : (advance(timeline, cause) ?? timeline);
    case 'prev':
      return isSelected ? select(timeline, previousIndex(timeline, cause), playback.playing, cause) : timeline;
    case 'select':
      return select(timeline, requireIndex(timeline, action), true, cause);
    case 'rate':
      return record(timeline, { playbackRate: action.playbackRate }, cause);
    case 'repeat':
      return record(timeline, { repeat: NEXT_REPEAT[playback.repeat] }, cause);
  }
}

/** Nothing once the party has moved on: the sender's player was still where it had been before. */
function seenPosition(
  { movedAtSeq }: Timeline,
  { currentTime, expectedSeq = movedAtSeq }: { currentTime: number } & Partial<SeenRecord>,
): Partial<WatchPartyPlayback> {
  return expectedSeq < movedAtSeq ? {} : { baseTime: currentTime };
}

export function pauseNow(timeline: Timeline, cause: Cause): Timeline {
  return timeline.playback.playing ? record(timeline, { playing: false }, cause) : timeline;
}

/** Adding never interrupts what the others are watching. */
export function addTrack(timeline: Timeline, track: WatchPartyTrack, autoPlay: boolean, cause: Cause): Timeline {
  const longer = { ...timeline, queue: [...timeline.queue, track] };
  const isIdle = !currentTrack(timeline) || timeline.hasEnded;
  return autoPlay && isIdle ? select(longer, timeline.queue.length, true, cause) : longer;
}

/** By as many places as the sender meant, however the queue has changed since. It may be gone by now. */
export function moveTrack(
  timeline: Timeline,
  { from, to, trackId }: { from: number; to: number } & MeantTrack,
  cause: Cause,
): Timeline {
  const index = findIndex(timeline, { index: from, trackId });
  const target = Math.min(Math.max(0, index + to - from), timeline.queue.length - 1);
  if (!timeline.queue[index] || target === index) return timeline;
  const queue = [...timeline.queue];
  queue.splice(target, 0, ...queue.splice(index, 1));
  return followCurrent(timeline, queue, cause);
}

export function removeTrack(timeline: Timeline, trackId: string, cause: Cause): Timeline {
  const { currentTrackId, currentIndex, playing } = timeline.playback;
  const queue = timeline.queue.filter(({ id }) => id !== trackId);
  if (trackId !== currentTrackId) return followCurrent(timeline, queue, cause);
  const index = Math.min(currentIndex, queue.length - 1);
  return select({ ...timeline, queue }, index, playing && index >= 0, cause);
}

export function clearQueue(timeline: Timeline, cause: Cause): Timeline {
  return jump({ ...timeline, queue: [] }, emptyTimeline(cause.now).playback, cause);
}

export function changeTrack(timeline: Timeline, trackId: string, change: Partial<WatchPartyTrack>): Timeline {
  return {
    ...timeline,
    queue: timeline.queue.map((track) => (track.id === trackId ? { ...track, ...change } : track)),
  };
}

/**
 * A track that nobody present can play counts as ended, so that what follows it starts. One person's failure must not
 * take it from the others. It never starts again by itself, or a queue of dead links would go round for ever.
 */
export function failTrack(
  timeline: Timeline,
  report: SeenRecord,
  userId: string,
  onlineUserIds: ReadonlySet<string>,
  cause: Cause,
): Timeline {
  if (isStale(timeline, report)) return timeline;
  const failedUserIds = [...new Set([...(timeline.failedUserIds ?? []), userId])];
  return skipDeadTrack({ ...timeline, failedUserIds }, onlineUserIds, cause);
}

/** Also when somebody goes: perhaps only that person could play it, or was still trying. */
export function skipDeadTrack(timeline: Timeline, onlineUserIds: ReadonlySet<string>, cause: Cause): Timeline {
  const { failedUserIds = [] } = timeline;
  if (failedUserIds.length === 0 || ![...onlineUserIds].every((id) => failedUserIds.includes(id))) return timeline;
  if (positionAt(timeline.playback, cause.now) > LONGEST_DEAD_SECONDS) return timeline;
  const { currentIndex, playing } = timeline.playback;
  const isLast = currentIndex === timeline.queue.length - 1;
  return isLast ? stopAtEnd(timeline, cause) : select(timeline, currentIndex + 1, playing, cause);
}

function endTrack(timeline: Timeline, report: SeenRecord, cause: Cause): Timeline {
  const { currentIndex, repeat, playing } = timeline.playback;
  if (isStale(timeline, report)) return timeline;
  // A report may cross somebody's pause, and must not undo it.
  if (repeat === 'one') return select(timeline, currentIndex, playing, cause);
  return advance(timeline, cause, playing) ?? stopAtEnd(timeline, cause);
}

/** The track's id alone can't tell a repeated report: with repeat "one" it stays the same. */
function isStale(timeline: Timeline, { expectedTrackId, expectedSeq }: SeenRecord): boolean {
  return expectedTrackId !== currentTrack(timeline)?.id || expectedSeq < timeline.movedAtSeq || timeline.hasEnded;
}

function stopAtEnd(timeline: Timeline, cause: Cause): Timeline {
  return { ...select(timeline, timeline.playback.currentIndex, false, cause), hasEnded: true };
}

/** Null after the last track. */
function advance(timeline: Timeline, cause: Cause, playing = true): Timeline | null {
  const { queue, playback } = timeline;
  const next = playback.currentIndex + 1;
  const index = next === queue.length && playback.repeat === 'all' ? 0 : next;
  return index < queue.length ? select(timeline, index, playing, cause) : null;
}

function previousIndex({ queue, playback }: Timeline, { now }: Cause): number {
  if (positionAt(playback, now) > RESTART_AFTER_SECONDS) return playback.currentIndex;
  if (playback.currentIndex > 0) return playback.currentIndex - 1;
  return playback.repeat === 'all' ? queue.length - 1 : 0;
}

function followCurrent(timeline: Timeline, queue: WatchPartyTrack[], cause: Cause): Timeline {
  const currentIndex = queue.findIndex(({ id }) => id === timeline.playback.currentTrackId);
  const followed =
    currentIndex === timeline.playback.currentIndex ? timeline : record(timeline, { currentIndex }, cause);
  return { ...followed, queue };
}

function select(timeline: Timeline, currentIndex: number, playing: boolean, cause: Cause): Timeline {
  const currentTrackId = timeline.queue[currentIndex]?.id ?? null;
  return jump(timeline, { currentIndex, currentTrackId, playing, baseTime: 0 }, cause);
}

/** A record that moves the position. */
function jump(timeline: Timeline, change: Partial<WatchPartyPlayback>, cause: Cause): Timeline {
  const changed = record(timeline, change, cause);
  return { ...changed, movedAtSeq: changed.playback.seq, hasEnded: false, failedUserIds: [] };
}

/** The next record. The time played so far goes into `baseTime`, since `updatedAtMs` starts anew. */
function record(timeline: Timeline, change: Partial<WatchPartyPlayback>, { actorName, now }: Cause): Timeline {
  const { playback } = timeline;
  const baseTime = positionAt(playback, now, currentTrack(timeline)?.duration);
  const stamp = { updatedAtMs: now, seq: playback.seq + 1, lastActorName: actorName };
  return { ...timeline, playback: { ...playback, baseTime, ...change, ...stamp } };
}

function findIndex({ queue }: Timeline, { index, trackId }: { index: number } & MeantTrack): number {
  return trackId ? queue.findIndex(({ id }) => id === trackId) : index;
}

function requireIndex(timeline: Timeline, wanted: { index: number } & MeantTrack): number {
  const index = findIndex(timeline, wanted);
  if (!timeline.queue[index]) throw badRequest('Такого трека в очереди нет');
  return index;
}
