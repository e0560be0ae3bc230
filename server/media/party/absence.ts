import type { Server } from '../../base/context';
import { runGuarded } from '../../base/guarded';
import { handOver } from './controls';
import { saveParty, saveTimeline } from './partyState';
import { findParty, type Party } from './partyStore';
import { skipDeadTrack } from './timeline';
import { failedUserIds, onlineUserIds, openPartyIds } from './viewers';

const CHECK_INTERVAL_MS = 5000;
const MAX_HOST_ABSENCE_MS = 60_000;
/** Most lost connections are back within seconds. */
const MAX_VIEWER_ABSENCE_MS = 20_000;

/** Since when a party has been waiting. */
interface Waits {
  host?: number;
  /** For absent members, who may be able to open the current track. Nobody present can. */
  viewer?: number;
}

/** Absent members don't hold up the others for long. The time begins when somebody starts to wait: anew after a restart. */
export function partyAbsence(server: Server): void {
  let waits = new Map<string, Waits>();

  function checkParties(): void {
    const before = waits;
    waits = new Map();
    for (const id of openPartyIds(server)) {
      runGuarded('absence', () => {
        const party = findParty(server, id);
        if (party) waits.set(id, checkParty(party, before.get(id) ?? {}));
      });
    }
  }

  function checkParty(party: Party, before: Waits): Waits {
    const now = server.now();
    const online = onlineUserIds(server, party.id);
    const successorId = party.memberIds.find((userId) => online.has(userId));
    const cause = { actorName: party.timeline.playback.lastActorName, now };
    // Somebody may have closed the one device that could play it.
    const failed = [...(party.timeline.failedUserIds ?? []), ...failedUserIds(server, party)];
    const known = { ...party.timeline, failedUserIds: failed };
    const timeline = skipDeadTrack(known, online, cause);

    // In this mode nobody else can play, pause or add anything.
    const lacksHost = party.controlMode === 'host_only' && !online.has(party.hostUserId);
    const host = lacksHost ? (before.host ?? now) : undefined;
    const viewer = timeline !== known ? (before.viewer ?? now) : undefined;
    const isOver = (since: number | undefined, longestMs: number) => since !== undefined && now - since >= longestMs;

    if (successorId && isOver(host, MAX_HOST_ABSENCE_MS)) {
      server.database.transaction(() => saveParty(server, handOver(server, party, successorId)));
      return {};
    }
    if (isOver(viewer, MAX_VIEWER_ABSENCE_MS)) saveTimeline(server, party, timeline);
    return { host, viewer };
  }

  const timer = setInterval(checkParties, CHECK_INTERVAL_MS).unref();
  server.http.addHook('onClose', async () => clearInterval(timer));
}
