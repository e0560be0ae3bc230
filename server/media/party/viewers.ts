import type { Server } from '../../base/context';
import type { ClientSocket } from '../../base/events';

/** The parties that each connection has open. Not stored: clients say it again after every reconnection. */
const openParties = new WeakMap<ClientSocket, Set<string>>();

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
