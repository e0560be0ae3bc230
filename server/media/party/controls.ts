/*
 * Turns members' messages about playback, pause requests, the host and the control mode into new
 * states of the party. A handler checks the sender's right where one is needed, reads the payload,
 * and saves a changed copy, never altering the party it was given. The readers at the end refuse
 * malformed input before anything is saved. What an action or a failure does to the timeline is
 * worked out by the timeline's own functions.
 */
import { type ControlMode, MAX_PLAYBACK_RATE, MIN_PLAYBACK_RATE } from '../../../protocol/media/party';
import type { PlaybackAction, SeenRecord } from '../../../protocol/media/partyEvents';
import type { Server } from '../../base/context';
import type { Fields } from '../../base/fields';
import { badRequest, notFound } from '../../base/refusal';
import { requireUser } from '../../people/users';
import { addChatLine } from './chat';
import { type MemberEvent, onMemberEvent, saveParty, saveTimeline } from './partyState';
import { type Party, requireControl, requireHost, storeParty, without } from './partyStore';
import { applyAction, failTrack, pauseNow } from './timeline';
import { noteFailure, onlineUserIds } from './viewers';

/** A year: no track is longer, and sums of such numbers stay exact. */
const MAX_SECONDS = 365 * 24 * 60 * 60;

/** Playback, and who may drive it. */
export function partyControls(server: Server): void {
  const act = ({ party, sender, payload, cause }: MemberEvent) => {
    const action = readAction(payload);
    // A player reporting the end of a track needs no control unless the party waits for its host.
    // Otherwise a "host_only" party whose host is away or can't play the track would stay at its
    // end.
    if (!('fromEnded' in action) || waitsForHost(server, party)) requireControl(party, sender.id);
    saveTimeline(server, party, applyAction(party.timeline, action, cause));
  };
  // All players wait for it, and a power cut interrupts the film anyway.
  onMemberEvent(server, 'wp:playback:action', act, 'transactionUnflushed');

  onMemberEvent(server, 'wp:track:failed', ({ party, sender, payload, cause, socket }) => {
    const online = onlineUserIds(server, party.id);
    const timeline = failTrack(party.timeline, readSeenRecord(payload), sender.id, online, cause);
    // `failTrack` gives back the same object when the report changes nothing, so identity is
    // enough here. `noteFailure` is asked only about a report that changed something, and when it
    // returns true the timeline isn't stored.
    if (timeline === party.timeline || noteFailure(server, party, socket)) return;
    // If `playback` is a new object, the timeline is saved. If only the failures changed, the
    // others hear of it when it decides whether they still wait: in "host_only", a failure of the
    // host's own player turns `waitsForHost` from true to false. Any other failure is just stored.
    const after = { ...party, timeline };
    // After each state players try a dead link again, so one is sent only when it tells the others something.
    if (timeline.playback !== party.timeline.playback) saveTimeline(server, party, timeline);
    else if (waitsForHost(server, party) !== waitsForHost(server, after)) saveParty(server, after);
    else storeParty(server, after);
  });

  onMemberEvent(server, 'wp:pause-request:toggle', ({ party, sender, payload }) => {
    // Taken out first in either case, so a member is in the list at most once, and asking again
    // moves the request to the end.
    const others = without(party.pauseRequesterIds, sender.id);
    const isOn = payload.isOn(party.pauseRequesterIds.includes(sender.id));
    saveParty(server, { ...party, pauseRequesterIds: isOn ? [...others, sender.id] : others });
  });

  onMemberEvent(server, 'wp:pause-request:fulfill', ({ party, sender, payload, cause }) => {
    requireHost(party, sender.id);
    // Dismissing leaves playback alone and drops one member's request, or all of them when no
    // target is named. Granting pauses the party and empties the list in the same save.
    if (payload.value('dismissOnly')) {
      const isForOne = Boolean(payload.value('targetUserId'));
      const pauseRequesterIds = isForOne ? without(party.pauseRequesterIds, payload.id('targetUserId')) : [];
      saveParty(server, { ...party, pauseRequesterIds });
    } else {
      saveParty(server, { ...party, pauseRequesterIds: [], timeline: pauseNow(party.timeline, cause) });
    }
  });

  onMemberEvent(server, 'wp:transfer-host', ({ party, sender, payload }) => {
    requireHost(party, sender.id);
    const targetId = payload.id('targetUserId');
    if (!party.memberIds.includes(targetId)) throw notFound('Такого участника в комнате нет');
    // A host who names itself changes nothing, and the chat gets no line about a new host.
    if (targetId !== sender.id) saveParty(server, handOver(server, party, targetId));
  });

  onMemberEvent(server, 'wp:mode:set', ({ party, sender, payload }) => {
    requireHost(party, sender.id);
    const controlMode = readControlMode(payload.value('controlMode'));
    // Requests are for those who can't pause by themselves, so they end when everybody may.
    const pauseRequesterIds = controlMode === 'all' ? [] : party.pauseRequesterIds;
    saveParty(server, { ...party, controlMode, pauseRequesterIds });
  });
}

/** Whether the party comes to the next track only when the host's player is through with this one. */
function waitsForHost(server: Server, { id, controlMode, hostUserId, timeline }: Party): boolean {
  // A host who is online but has failed this track will never report its end, so it counts as
  // unable to play. A missing list means that nobody has failed.
  const canPlay = onlineUserIds(server, id).has(hostUserId) && !timeline.failedUserIds?.includes(hostUserId);
  return controlMode === 'host_only' && canPlay;
}

/** Says so in the chat, and gives the party under its new host, still to be saved. */
export function handOver(server: Server, party: Party, hostUserId: string): Party {
  // The chat line is stored at once, but the party only when the caller saves it. A caller on a
  // timer therefore wraps both in one transaction, or the chat could announce a host the party
  // doesn't have.
  addChatLine(server, party.id, `${requireUser(server, hostUserId).displayName} теперь хост`);
  return { ...party, hostUserId, pauseRequesterIds: without(party.pauseRequesterIds, hostUserId) };
}

export function readControlMode(value: unknown): ControlMode {
  if (value !== 'all' && value !== 'host_only') throw badRequest();
  return value;
}

export function readSeconds(payload: Fields, name: string): number {
  const seconds = payload.number(name);
  if (seconds > MAX_SECONDS) throw badRequest();
  return seconds;
}

/** JSON turns NaN and Infinity into null, which must not pass for the first entry. */
export function readIndex(payload: Fields, name: string): number {
  if (!payload.has(name)) throw badRequest();
  return payload.wholeNumber(name);
}

/** Empty when the sender names only the index. */
export function readTrackId(payload: Fields): string {
  return payload.has('trackId') ? payload.id('trackId') : '';
}

/**
 * Copies only the fields that belong to the action, so whatever else a client sends doesn't reach
 * the timeline. An unknown action is refused.
 */
function readAction(payload: Fields): PlaybackAction {
  const action = payload.value('action');
  switch (action) {
    case 'play':
    case 'pause':
    case 'seek':
      if (!payload.has('currentTime')) throw badRequest();
      // The seen record is optional here: without `expectedTrackId` the spread adds nothing. With
      // it, `expectedSeq` is read as well.
      return {
        action,
        currentTime: readSeconds(payload, 'currentTime'),
        ...(payload.has('expectedTrackId') && readSeenRecord(payload)),
      };
    case 'next':
      // When somebody simply asks for the next track, `fromEnded` is left out, not set to false.
      // The handler tests for it with `in`, so even a false value would pass for a track that
      // ended and skip the check of control.
      return payload.value('fromEnded') ? { action, fromEnded: true, ...readSeenRecord(payload) } : { action };
    case 'prev':
    case 'repeat':
      return { action };
    case 'select':
      return { action, index: readIndex(payload, 'index'), trackId: readTrackId(payload) };
    case 'rate': {
      const playbackRate = payload.number('playbackRate');
      if (playbackRate < MIN_PLAYBACK_RATE || playbackRate > MAX_PLAYBACK_RATE) throw badRequest();
      return { action, playbackRate };
    }
    default:
      throw badRequest();
  }
}

function readSeenRecord(payload: Fields): SeenRecord {
  return { expectedSeq: payload.wholeNumber('expectedSeq'), expectedTrackId: payload.id('expectedTrackId') };
}
