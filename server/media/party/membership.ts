/*
 * Lets people create, enter and leave watch parties over HTTP, and tracks on sockets who has a
 * party open. A person is first invited, then a member, and a member's sockets count as viewers
 * only while the party is open on them. Handlers read the party, build a changed copy and hand it
 * to saveParty or saveTimeline, which announce it to the members after the commit. Viewers decide
 * who counts as online, who inherits the host's role, and whether the cleaning timer may close a
 * party as deserted.
 */
import { randomUUID } from 'node:crypto';
import { PARTY_CALL_PREFIX } from '../../../protocol/calls';
import { MAX_PARTY_NAME_LENGTH, type WatchPartyLobby, type WatchPartyState } from '../../../protocol/media/party';
import { Allowance } from '../../base/allowance';
import type { Server } from '../../base/context';
import type { ClientSocket } from '../../base/events';
import { Fields } from '../../base/fields';
import { runGuarded } from '../../base/guarded';
import { clash, forbidden } from '../../base/refusal';
import { endCall } from '../../calls/calls';
import { areFriends } from '../../people/friends';
import { findUser, requireUser } from '../../people/users';
import { addChatLine, chatOf } from './chat';
import { handOver, readControlMode } from './controls';
import { dropAllFiles, dropUnqueuedFiles } from './files';
import { announceParty, saveParty, saveTimeline, stateOf } from './partyState';
import {
  allPartyIds,
  findParty,
  type Party,
  partiesOf,
  partyOfMember,
  requireHost,
  requireParty,
  without,
} from './partyStore';
import { emptyTimeline, skipDeadTrack, type Timeline } from './timeline';
import { onlineUserIds, openPartiesOf, viewersOf } from './viewers';

const MAX_PARTIES_PER_PERSON = 30;
/** Members and invited people together. */
const MAX_PEOPLE_PER_PARTY = 50;
/**
 * Counted from visitedAt, which moves when a socket opens or closes the party and at each cleaning
 * that finds a viewer.
 */
const DESERTED_LIFETIME_MS = 24 * 60 * 60 * 1000;
const CLEANING_INTERVAL_MS = 10 * 60 * 1000;
/** Each is answered with the whole party. */
const JOINS_PER_SECOND = 2;
/**
 * Counted per person, so all devices of one account share it.
 */
const JOINS_IN_A_ROW = 50;

const ROOMS = '/api/watch-party/rooms';
type OfParty = { Params: { id: string } };

/** How parties begin and end, and how people come and go. */
export function partyMembership(server: Server): void {
  const { database, http, events } = server;
  // Gives an empty name instead of failing when the user no longer exists.
  const nameOf = (userId: string) => findUser(server, userId)?.displayName ?? '';

  http.get(ROOMS, async ({ caller }): Promise<WatchPartyLobby> => {
    const rooms = partiesOf(server, caller.id, 'member').map(({ id, name, memberCount, queueCount, currentTitle }) => {
      return { id, name, memberCount, queueCount, currentTitle };
    });
    // An invitation shows less than a room does: neither the queue count nor the current title.
    const invites = partiesOf(server, caller.id, 'invited').map(
      ({ id, name, hostUserId, memberCount, controlMode }) => {
        return { id, name, hostName: nameOf(hostUserId), memberCount, controlMode };
      },
    );
    return { rooms, invites };
  });

  http.post(ROOMS, async ({ caller, body }) => {
    const wanted = new Fields(body);
    requireRoomForParty(caller.id);
    // Cut, not refused: the name that clients suggest holds the user's, which may be longer.
    const name = wanted.text('name', 1000, 'Слишком длинное название').trim() || `Кинозал ${nameOf(caller.id)}`;
    // The host is also the first member; leaveParty relies on the order of memberIds when it looks
    // for a successor.
    const party: Party = {
      id: randomUUID(),
      name: name.slice(0, MAX_PARTY_NAME_LENGTH),
      hostUserId: caller.id,
      controlMode: readControlMode(wanted.value('controlMode') || 'all'),
      memberIds: [caller.id],
      invitedUserIds: [],
      pauseRequesterIds: [],
      timeline: emptyTimeline(server.now()),
    };
    saveParty(server, party);
    return stateWithChat(party);
  });

  http.post<OfParty>(`${ROOMS}/:id/join`, async ({ caller, params }) => {
    const party = requireParty(server, params.id);
    // Joining again changes nothing and announces nothing, so a member can use this route to read
    // the state with its chat.
    if (party.memberIds.includes(caller.id)) return stateWithChat(party);
    if (!party.invitedUserIds.includes(caller.id)) throw forbidden('В эту комнату можно войти только по приглашению');
    requireRoomForParty(caller.id);
    const memberIds = [...party.memberIds, caller.id];
    // One person moves from one list to the other, so the sum checked at invitation stays the
    // same: 30 members and 20 invited become 31 and 19.
    const joined = { ...party, memberIds, invitedUserIds: without(party.invitedUserIds, caller.id) };
    // The membership and its chat line are stored together or not at all. The announcement waits
    // for the commit.
    database.transaction(() => {
      saveParty(server, joined);
      addChatLine(server, party.id, `${nameOf(caller.id)} присоединился(-ась) к комнате`);
    });
    return stateWithChat(joined);
  });

  http.post<OfParty>(`${ROOMS}/:id/decline`, async ({ caller, params }) => {
    const party = requireParty(server, params.id);
    if (!party.invitedUserIds.includes(caller.id)) throw forbidden('Приглашения в эту комнату нет');
    // Saving tells members only, and the party read above still lists the caller as invited, so
    // the state sent below is read anew.
    dropInvitation(server, party, caller.id);
    // For the person's other devices: they show the invitation too.
    events.send([caller.id], 'wp:state', stateOf(server, requireParty(server, party.id)));
    return {};
  });

  http.post<OfParty>(`${ROOMS}/:id/invite`, async ({ caller, params, body }) => {
    const party = partyOfMember(server, params.id, caller.id);
    const targetId = new Fields(body).id('targetUserId');
    if (party.memberIds.includes(targetId)) throw clash('Этот пользователь уже в комнате');
    if (!areFriends(server, caller.id, targetId)) throw forbidden('Пригласить можно только друга');
    // Stands before the count, so repeating an invitation succeeds even in a full party, and sends
    // no second event.
    if (party.invitedUserIds.includes(targetId)) return {};
    // With 49 people one more is let in, with 50 nobody.
    if (party.memberIds.length + party.invitedUserIds.length >= MAX_PEOPLE_PER_PARTY) {
      throw clash('В комнате больше нет мест');
    }
    saveParty(server, { ...party, invitedUserIds: [...party.invitedUserIds, targetId] });
    events.send([targetId], 'wp:invite', {
      partyId: party.id,
      partyName: party.name,
      inviterId: caller.id,
      inviterName: nameOf(caller.id),
      hostName: nameOf(party.hostUserId),
    });
    return {};
  });

  http.post<OfParty>(`${ROOMS}/:id/leave`, async ({ caller, params }) => {
    leaveParty(server, partyOfMember(server, params.id, caller.id), caller.id);
    return {};
  });

  http.delete<OfParty>(`${ROOMS}/:id`, async ({ caller, params }) => {
    const party = partyOfMember(server, params.id, caller.id);
    requireHost(party, caller.id);
    closeParty(server, party);
    return {};
  });

  const joins = new Allowance(JOINS_PER_SECOND, JOINS_IN_A_ROW);
  events.on('wp:join-socket', (caller, payload, socket) => {
    joins.use(caller.id);
    const partyId = payload.id('partyId');
    // A client that missed the closing returns to its lobby.
    if (!findParty(server, partyId)) events.sendTo([socket], 'wp:closed', { partyId });
    // Refuses strangers before the socket is registered, so they never count as viewers.
    const party = partyOfMember(server, partyId, caller.id);
    // Comes before the announcement and the answer, so that both already show the caller online.
    openPartiesOf(socket).add(partyId);
    markVisited(server, partyId);
    announceParty(server, partyId);
    return stateWithChat(party);
  });

  events.on('wp:leave-socket', (caller, payload, socket) => {
    const partyId = payload.id('partyId');
    // Must come before timelineWithout, which would otherwise still count this socket as online.
    // Another device of the same person keeps them online.
    stopViewing(socket, partyId);
    const party = findParty(server, partyId);
    if (party?.memberIds.includes(caller.id)) saveTimeline(server, party, timelineWithout(server, party, caller.id));
    return undefined;
  });

  events.onDisconnect((socket) => {
    // Unlike a deliberate leave, this doesn't touch the timeline. stopViewing deletes from the
    // very set being walked, which a JavaScript Set permits.
    for (const partyId of openPartiesOf(socket)) stopViewing(socket, partyId);
  });

  // Without unref the timer alone would keep the process running.
  const timer = setInterval(() => runGuarded('parties', () => cleanParties(server)), CLEANING_INTERVAL_MS).unref();
  // Parties whose day ran out while the server was down are closed at the start, not ten minutes
  // later.
  http.addHook('onReady', async () => cleanParties(server));
  http.addHook('onClose', async () => clearInterval(timer));

  function stopViewing(socket: ClientSocket, partyId: string): void {
    // A socket that didn't have the party open neither renews visitedAt nor causes an
    // announcement.
    if (!openPartiesOf(socket).delete(partyId)) return;
    markVisited(server, partyId);
    announceParty(server, partyId);
  }

  // Chat is added only to answers for one caller; the states announced to all members go without
  // it.
  function stateWithChat(party: Party): WatchPartyState {
    const state = stateOf(server, party);
    return { ...state, party: { ...state.party, chat: chatOf(server, party.id) } };
  }

  function requireRoomForParty(userId: string): void {
    if (partiesOf(server, userId, 'member').length >= MAX_PARTIES_PER_PERSON) {
      throw clash('Слишком много комнат. Сначала покиньте одну из них.');
    }
  }
}

/** For an account that is about to be deleted. */
export function leaveAllParties(server: Server, userId: string): void {
  // The table lists both members and invited people, hence the two cases below. Call this while
  // the user still exists, since leaveParty requires the user for the chat line.
  const sql = 'SELECT partyId FROM partyPeople WHERE userId = ?';
  for (const { partyId } of server.database.all<{ partyId: string }>(sql, userId)) {
    const party = requireParty(server, partyId);
    if (party.memberIds.includes(userId)) leaveParty(server, party, userId);
    else dropInvitation(server, party, userId);
  }
}

function dropInvitation(server: Server, party: Party, userId: string): void {
  saveParty(server, { ...party, invitedUserIds: without(party.invitedUserIds, userId) });
}

function leaveParty(server: Server, party: Party, userId: string): void {
  // The leaver's sockets go first, so that the leaver counts as online neither here nor in
  // timelineWithout.
  for (const socket of server.events.connections(userId)) openPartiesOf(socket).delete(party.id);
  const memberIds = without(party.memberIds, userId);
  const online = onlineUserIds(server, party.id);
  // The longest-standing member who is online, else simply the first. If A leaves A, B, C and only
  // C is online, C follows; with nobody online, B does.
  const successorId = memberIds.find((id) => online.has(id)) ?? memberIds[0];
  // Nobody is left. closeParty gets the unchanged party, whose memberIds still hold the leaver, so
  // the leaver's devices hear of the closing too.
  if (!successorId) {
    closeParty(server, party);
    return;
  }
  server.database.transaction(() => {
    addChatLine(server, party.id, `${requireUser(server, userId).displayName} покинул(а) комнату`);
    const pauseRequesterIds = without(party.pauseRequesterIds, userId);
    const smaller = { ...party, memberIds, pauseRequesterIds, timeline: timelineWithout(server, party, userId) };
    // The successor matters only when the host leaves. handOver gets the party already without the
    // old host.
    const left = party.hostUserId === userId ? handOver(server, smaller, successorId) : smaller;
    saveParty(server, left);
    // The person's other devices learn of it this way.
    server.events.send([userId], 'wp:state', stateOf(server, left));
    endCall(server, PARTY_CALL_PREFIX + party.id, userId);
  });
}

/**
 * Once somebody has closed the party: those who are left may all have failed to open its track. Not after a lost
 * connection, which may be back in a moment, and whose player goes on meanwhile.
 */
function timelineWithout(server: Server, { id, timeline }: Party, userId: string): Timeline {
  const online = onlineUserIds(server, id);
  const cause = { actorName: findUser(server, userId)?.displayName ?? '', now: server.now() };
  // With nobody online the same object comes back, which saveTimeline takes as no change.
  return online.size > 0 ? skipDeadTrack(timeline, online, cause) : timeline;
}

function closeParty(server: Server, { id, memberIds, invitedUserIds }: Party): void {
  server.database.transaction(() => {
    dropAllFiles(server, id);
    server.database.run('DELETE FROM parties WHERE id = ?', id);
    server.events.send([...memberIds, ...invitedUserIds], 'wp:closed', { partyId: id });
    endCall(server, PARTY_CALL_PREFIX + id);
  });
  // Otherwise a later disconnect would still treat these sockets as viewers of a party that is
  // gone.
  for (const socket of viewersOf(server, id)) openPartiesOf(socket).delete(id);
}

function markVisited({ database, now }: Server, partyId: string): void {
  database.run('UPDATE parties SET visitedAt = ? WHERE id = ?', now(), partyId);
}

function cleanParties(server: Server): void {
  for (const id of allPartyIds(server)) {
    // Renewed before the check below, so a party that somebody has open is never found deserted,
    // however long ago it was opened.
    if (viewersOf(server, id).length > 0) markVisited(server, id);
    const sql = 'SELECT 1 FROM parties WHERE id = ? AND visitedAt < ?';
    const isDeserted = server.database.get(sql, id, server.now() - DESERTED_LIFETIME_MS);
    if (isDeserted) closeParty(server, requireParty(server, id));
    else dropUnqueuedFiles(server, requireParty(server, id));
  }
}
