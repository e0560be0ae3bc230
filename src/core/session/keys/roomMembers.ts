import type { RoomMember } from '../../../../protocol/records';
import { Failure } from '../../failure';
import type { ServerAccess } from '../serverAccess';

/** Throws without a real list: wrapping a secret for "nobody" would lock everybody out. */
export async function fetchMembersForKeys(server: ServerAccess, roomId: string): Promise<RoomMember[]> {
  const { members } = await server.apiFetch<{ members?: RoomMember[] }>(
    `/api/rooms/${encodeURIComponent(roomId)}/members`,
  );
  if (!Array.isArray(members) || members.length === 0) throw new Failure('Не удалось загрузить участников беседы');
  return members;
}
