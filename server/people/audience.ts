/*
 * Works out which user ids are to hear about one person. Both queries look at friendships from
 * either side and at shared rooms, and UNION drops duplicates, so a friend who also shares a room
 * is listed once.
 */
import type { Server } from '../base/context';

/** Who sees whether this person is online: friends and partners of direct chats. */
export function presenceAudience({ database }: Server, userId: string): string[] {
  // Pending requests don't count here.
  return ids(
    database.all(
      `SELECT toId AS id FROM friendships WHERE fromId = ?1 AND status = 'accepted'
       UNION SELECT fromId FROM friendships WHERE toId = ?1 AND status = 'accepted'
       UNION SELECT other.userId FROM members me
         JOIN rooms ON rooms.id = me.roomId AND rooms.type = 'dm'
         JOIN members other ON other.roomId = me.roomId AND other.userId <> ?1
         WHERE me.userId = ?1`,
      userId,
    ),
  );
}

/** Who sees this person's profile somewhere, the person included. */
export function profileAudience({ database }: Server, userId: string): string[] {
  // Friendships of any status count. The first SELECT keeps the person in even without a room.
  return ids(
    database.all(
      `SELECT ?1 AS id
       UNION SELECT toId FROM friendships WHERE fromId = ?1
       UNION SELECT fromId FROM friendships WHERE toId = ?1
       UNION SELECT other.userId FROM members me JOIN members other ON other.roomId = me.roomId WHERE me.userId = ?1`,
      userId,
    ),
  );
}

function ids(rows: { id: string }[]): string[] {
  return rows.map((row) => row.id);
}
