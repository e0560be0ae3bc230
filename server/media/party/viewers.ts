import type { Server } from '../../base/context';
import type { ClientSocket } from '../../base/events';
import { RecentValues } from '../../base/recentValues';
import type { Party } from './partyStore';

/** The parties that each connection has open. Not stored: clients say it again after every reconnection. */
const openParties = new WeakMap<ClientSocket, Set<string>>();

const MAX_DEVICES = 10_000;
/** What each device couldn't open last, by sign-in: none says it again after a reconnection. */
const failures = new RecentValues<string>(MAX_DEVICES);

export function openPartiesOf(socket: ClientSocket): Set<string> {
  const partyIds = openParties.get(socket) ?? new Set();
  openParties.set(socket, partyIds);
  return partyIds;
}

export function viewersOf({ events }: Server, partyId: string): ClientSocket[] {
  return events.connections().filter((socket) => openParties.get(socket)?.has(partyId));
}

/** The parties that anybody has open. */
export function openPartyIds({ events }: Server): Set<string> {
  return new Set(events.connections().flatMap((socket) => [...(openParties.get(socket) ?? [])]));
}

export function onlineUserIds(server: Server, partyId: string): Set<string> {
  return new Set(viewersOf(server, partyId).map((socket) => socket.data.caller.id));
}

/** The same track may open when it comes round again. */
const turnOf = ({ id, timeline }: Party) => `${id} ${timeline.movedAtSeq}`;

/** The current track can't be opened there. Gives whether the same person may be watching it on another device. */
export function noteFailure(server: Server, party: Party, socket: ClientSocket): boolean {
  failures.set(socket.data.caller.session, turnOf(party));
  return !failedUserIds(server, party).includes(socket.data.caller.id);
}

/** Who has the party open only on devices that can't open the current track. */
export function failedUserIds(server: Server, party: Party): string[] {
  const userIds = onlineUserIds(server, party.id);
  for (const socket of viewersOf(server, party.id)) {
    if (failures.get(socket.data.caller.session) !== turnOf(party)) userIds.delete(socket.data.caller.id);
  }
  return [...userIds];
}
