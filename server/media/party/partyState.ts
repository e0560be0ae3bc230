import { PARTY_CALL_PREFIX } from '../../../protocol/calls';
import type { WatchPartyMember, WatchPartyState } from '../../../protocol/media/party';
import type { PartyEventsFromClient } from '../../../protocol/media/partyEvents';
import { Allowance } from '../../base/allowance';
import type { Server } from '../../base/context';
import type { ClientSocket, Events } from '../../base/events';
import type { Fields } from '../../base/fields';
import { PacedStates } from '../../base/pacedStates';
import { participantsOf } from '../../calls/calls';
import { findUser, requireUser, type UserRow } from '../../people/users';
import { findParty, type Party, partyOfMember, storeParty } from './partyStore';
import type { Cause, Timeline } from './timeline';
import { onlineUserIds } from './viewers';

const announcements = new WeakMap<Events, PacedStates>();

export function partyAnnouncements(server: Server): void {
  // Each holds the whole queue.
  const states = new PacedStates(server.sentBytes, (partyId) => {
    const party = findParty(server, partyId);
    if (!party) return undefined;
    const state = stateOf(server, party);
    server.events.send(party.memberIds, 'wp:state', state);
    return state;
  });
  announcements.set(server.events, states);
  server.http.addHook('onClose', async () => states.stop());
}

/** The party as clients see it, without its chat. */
export function stateOf(server: Server, party: Party): WatchPartyState {
  const { id, name, hostUserId, controlMode, invitedUserIds } = party;
  const { queue, playback } = party.timeline;
  // Nothing is announced when somebody begins or ends to speak, so this state would go on claiming it.
  const voiceParticipants = participantsOf(server, PARTY_CALL_PREFIX + id).map((participant) => ({
    ...participant,
    speaking: false,
  }));
  const online = onlineUserIds(server, id);

  const members = party.memberIds.flatMap((userId): WatchPartyMember | [] => {
    const user = findUser(server, userId);
    if (!user) return [];
    const devices = voiceParticipants.filter((participant) => participant.userId === userId);
    const inVoice = devices.length > 0;
    return {
      userId,
      username: user.username,
      displayName: user.displayName,
      avatarUrl: user.avatarUrl,
      frameId: user.frameId,
      online: online.has(userId),
      isHost: userId === hostUserId,
      pauseRequested: party.pauseRequesterIds.includes(userId),
      cannotPlay: party.timeline.failedUserIds?.includes(userId) === true,
      inVoice,
      voiceSpeaking: false,
      voiceMuted: inVoice && devices.every(({ muted }) => muted),
      voiceDeafened: inVoice && devices.every(({ deafened }) => deafened),
    };
  });
  return {
    party: { id, name, hostUserId, controlMode, members, invitedUserIds, queue, playback, voiceParticipants },
    serverNowMs: server.now(),
  };
}

/** Stores a changed party and tells its members. */
export function saveParty(server: Server, party: Party): void {
  storeParty(server, party);
  server.database.afterCommit(() => announceParty(server, party.id));
}

export function saveTimeline(server: Server, party: Party, timeline: Timeline): void {
  if (timeline === party.timeline) return;
  const hasStopped = party.timeline.playback.playing && !timeline.playback.playing;
  // Who asked for a pause has it now, however it came about.
  saveParty(server, { ...party, timeline, ...(hasStopped && { pauseRequesterIds: [] }) });
}

/** Also for what isn't stored: who is online, and who is in the voice channel. */
export function announceParty({ events }: Server, partyId: string): void {
  announcements.get(events)?.announce(partyId);
}

export interface MemberEvent {
  party: Party;
  sender: UserRow;
  payload: Fields;
  cause: Cause;
  socket: ClientSocket;
}

/** Far more than the held key of a seek bar sends. */
const EVENTS_PER_SECOND = 20;
const EVENTS_IN_A_ROW = 300;

/** Handles an event that only members of its party may send. What the handler gives joins the acknowledgement. */
export function onMemberEvent(
  server: Server,
  event: keyof PartyEventsFromClient,
  handler: (event: MemberEvent) => unknown,
  commit: 'transaction' | 'transactionUnflushed' = 'transaction',
): void {
  const allowance = new Allowance(EVENTS_PER_SECOND, EVENTS_IN_A_ROW);
  server.events.on(event, (caller, payload, socket) => {
    allowance.use(caller.id);
    const party = partyOfMember(server, payload.id('partyId'), caller.id);
    const sender = requireUser(server, caller.id);
    const cause = { actorName: sender.displayName, now: server.now() };
    return server.database[commit](() => handler({ party, sender, payload, cause, socket })) as object | undefined;
  });
}
