import type { RoomMember } from '../../../../protocol/records';
import { normalizeUsers } from '../../../../protocol/user';
import { Failure } from '../../failure';
import type { ServerAccess } from '../../server/serverAccess';

/** Throws without a real list: wrapping a secret for "nobody" would lock everybody out. */
export async function fetchMembersForKeys(server: ServerAccess, roomId: string): Promise<RoomMember[]> {
  const members = await fetchMembers(server, roomId);
  if (members.length === 0) throw new Failure('Не удалось загрузить участников беседы');
  return members;
}

/** The members among these people. A server that doesn't know the question lists all. */
export function findMembers(server: ServerAccess, roomId: string, userIds: string[]): Promise<RoomMember[]> {
  return fetchMembers(server, roomId, `?${new URLSearchParams({ userIds: userIds.join() })}`);
}

async function fetchMembers(server: ServerAccess, roomId: string, query = ''): Promise<RoomMember[]> {
  const answer = await server.apiFetch(`/api/rooms/${encodeURIComponent(roomId)}/members${query}`);
  return normalizeUsers(answer.members);
}
