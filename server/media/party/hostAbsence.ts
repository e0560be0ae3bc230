import type { Server } from '../../base/context';
import { runGuarded } from '../../base/guarded';
import { handOver } from './controls';
import { saveParty } from './partyState';
import { findParty } from './partyStore';
import { onlineUserIds, openPartyIds } from './viewers';

const CHECK_INTERVAL_MS = 5000;
const MAX_ABSENCE_MS = 60_000;

/**
 * In the mode "host_only" nobody else can play, pause or add anything, so a party doesn't wait long for its host. The
 * minute begins when somebody starts to wait: anew after a restart, and for who finds the party empty.
 */
export function hostAbsence(server: Server): void {
  /** Since when members of each party have waited for its host. */
  const waiting = new Map<string, number>();

  function checkHosts(): void {
    const open = openPartyIds(server);
    for (const id of waiting.keys()) if (!open.has(id)) waiting.delete(id);
    for (const id of open) checkHost(id);
  }

  function checkHost(partyId: string): void {
    const party = findParty(server, partyId);
    const online = onlineUserIds(server, partyId);
    const successorId = party?.memberIds.find((userId) => online.has(userId));
    if (!party || !successorId || party.controlMode !== 'host_only' || online.has(party.hostUserId)) {
      waiting.delete(partyId);
      return;
    }
    const since = waiting.get(partyId) ?? server.now();
    waiting.set(partyId, since);
    if (server.now() - since < MAX_ABSENCE_MS) return;
    waiting.delete(partyId);
    server.database.transaction(() => saveParty(server, handOver(server, party, successorId)));
  }

  const timer = setInterval(() => runGuarded('hosts', checkHosts), CHECK_INTERVAL_MS).unref();
  server.http.addHook('onClose', async () => clearInterval(timer));
}
