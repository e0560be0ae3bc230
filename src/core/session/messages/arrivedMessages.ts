import type { OutgoingMessage, WireMessage } from '../../../../protocol/records';
import type { ServerAccess } from '../../server/serverAccess';
import type { UnsentMessage } from './unsentMessages';

const MAX_PAGE = 50;

/** Looks for them in the room's history, back to where it stood when they were written. */
export async function findArrived<Sent extends { unsent: UnsentMessage }>(
  server: ServerAccess,
  roomId: string,
  lost: Sent[],
): Promise<Set<Sent>> {
  const arrived = new Set<Sent>();
  const after = Math.min(...lost.map(({ unsent }) => unsent.after));
  let before = '';
  // Usually little was written since, and on a slow line a page of long texts takes half a minute.
  for (let limit = 2; ; limit = Math.min(4 * limit, MAX_PAGE)) {
    const { messages = [], hasMore } = await server.apiFetch<{ messages?: WireMessage[]; hasMore?: boolean }>(
      `/api/rooms/${encodeURIComponent(roomId)}/messages?limit=${limit}${before}`,
    );
    for (const sent of lost) if (messages.some((message) => isSame(sent.unsent, message))) arrived.add(sent);
    const oldest = messages[0];
    const next = oldest && `&before=${oldest.createdAt}&beforeId=${encodeURIComponent(oldest.id)}`;
    const isEnd = !next || !hasMore || oldest.createdAt <= after || next === before;
    if (isEnd || arrived.size === lost.length) return arrived;
    before = next;
  }
}

/** Sealed texts and uploaded files never repeat. */
export function isSame({ message, mark }: UnsentMessage, arrived: WireMessage): boolean {
  const ownMark = message ? markOf(message) : mark;
  return Boolean(ownMark) && ownMark === markOf(arrived);
}

function markOf({ fileUrl, text }: Pick<OutgoingMessage, 'fileUrl' | 'text'>): string {
  return fileUrl || text;
}
