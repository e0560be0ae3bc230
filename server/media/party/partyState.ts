import { PARTY_CALL_PREFIX, type WatchPartyMember, type WatchPartyState } from '../../../protocol/media/party';
import type { PartyEventsFromClient } from '../../../protocol/media/partyEvents';
import type { Server } from '../../base/context';
import type { Fields } from '../../base/fields';
import { participantsOf } from '../../calls/calls';
import { frameIdOf } from '../../people/profileStyle';
import { findUser, requireUser, type UserRow } from '../../people/users';
import { findParty, type Party, partyOfMember, storeParty } from './partyStore';
import type { Cause, Timeline } from './timeline';
import { onlineUserIds } from './viewers';

/** The party as clients see it, without its chat. */
export function stateOf(server: Server, party: Party): WatchPartyState {
  const { id, name, hostUserId, controlMode, invitedUserIds } = party;
  const { queue, playback } = party.timeline;
  const voiceParticipants = participantsOf(server, PARTY_CALL_PREFIX + id);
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
      frameId: frameIdOf(user.profileStyle),
      online: online.has(userId),
      isHost: userId === hostUserId,
      pauseRequested: party.pauseRequesterIds.includes(userId),
      inVoice,
      voiceSpeaking: devices.some(({ speaking }) => speaking),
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
  server.events.send(party.memberIds, 'wp:state', stateOf(server, party));
}

export function saveTimeline(server: Server, party: Party, timeline: Timeline): void {
  if (timeline !== party.timeline) saveParty(server, { ...party, timeline });
}

/** For what isn't stored: who is online, and who is in the voice channel. */
export function announceParty(server: Server, partyId: string): void {
  const party = findParty(server, partyId);
  if (party) server.events.send(party.memberIds, 'wp:state', stateOf(server, party));
}

export interface MemberEvent {
  party: Party;
  sender: UserRow;
  payload: Fields;
  cause: Cause;
}

/** Handles an event that only members of its party may send. What the handler gives joins the acknowledgement. */
export function onMemberEvent(
  server: Server,
  event: keyof PartyEventsFromClient,
  handler: (event: MemberEvent) => unknown,
): void {
  server.events.on(event, (caller, payload) => {
    const party = partyOfMember(server, payload.id('partyId'), caller.id);
    const sender = requireUser(server, caller.id);
    const cause = { actorName: sender.displayName, now: server.now() };
    return server.database.transaction(() => handler({ party, sender, payload, cause })) as object | undefined;
  });
}
