import type { RoomMember } from '../../../../protocol/records';
import { normalizeUsers } from '../../../../protocol/user';
import { Failure } from '../../failure';
import type { ServerAccess } from '../../server/serverAccess';

/** Throws without a real list: wrapping a secret for "nobody" would lock everybody out. */
export async function fetchMembersForKeys(server: ServerAccess, roomId: string): Promise<RoomMember[]> {
  const answer = await server.apiFetch(`/api/rooms/${encodeURIComponent(roomId)}/members`);
  const members = normalizeUsers(answer.members);
  if (members.length === 0) throw new Failure('Не удалось загрузить участников беседы');
  return members;
}
