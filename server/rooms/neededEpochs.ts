import type { Server } from '../base/context';

/** So many of the newest secrets stay in any case: a file may take long to arrive under the one that it was sealed with. */
const KEPT_EPOCHS = 100;

export function neededEpochs({ database }: Server): void {
  // Most groups never change their secret: they take no room here.
  database.migrate('neededEpochs', ['CREATE INDEX messagesByEpoch ON messages (roomId, keyEpoch) WHERE keyEpoch > 1']);
}

/**
 * The earlier epochs whose secrets something may still need. The owner of a group can change its secret without end, and
 * its members would keep all of them. Undefined while there are few.
 */
export function findNeededEpochs({ database }: Server, room: { id: string; keyEpoch: number }): number[] | undefined {
  const firstKept = room.keyEpoch - KEPT_EPOCHS;
  if (firstKept <= 1) return undefined;
  // From one epoch to the next, however many messages each has. The index is searched by the first comparison.
  const used = database.all<{ epoch: number }>(
    `WITH RECURSIVE used (epoch) AS (
       SELECT 1
       UNION ALL SELECT (
         SELECT keyEpoch FROM messages WHERE roomId = ?1 AND keyEpoch > used.epoch AND keyEpoch > 1
           ORDER BY keyEpoch LIMIT 1
       ) FROM used WHERE used.epoch < ?2
     )
     SELECT epoch FROM used WHERE epoch < ?2`,
    room.id,
    firstKept,
  );
  return [...used.map(({ epoch }) => epoch), ...Array.from({ length: KEPT_EPOCHS }, (_, index) => firstKept + index)];
}
