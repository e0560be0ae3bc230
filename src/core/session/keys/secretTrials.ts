import { deriveGroupRoomKey } from '../../../../protocol/crypto/derive';
import { isSealed, openSealed } from '../../../../protocol/crypto/texts';
import { normalizeMessage } from '../../../../protocol/message';
import type { WireMessage } from '../../../../protocol/records';
import type { ServerAccess } from '../../server/serverAccess';
import { createMutex } from '../../tools/mutex';
import { epochOf, type KeyedRoom } from './recordSecrets';

/** "open" while too little has been written. */
export type Verdict = 'right' | 'wrong' | 'open';

/**
 * Any member can hand over a wrong secret, or write something that no secret opens. So people are counted, not messages:
 * each stands for the secret of their oldest message here, or else for the one that they have handed over.
 */
export function createSecretTrials(server: ServerAccess, getUserId: () => string | undefined) {
  /** Who has handed over a secret, by room and secret. */
  const givers = new Map<string, Set<string>>();
  /** A first sign-in with many invitations must not hold up everything else. */
  const inOrder = createMutex();

  async function judge(room: KeyedRoom, secret: string): Promise<Verdict> {
    const name = JSON.stringify([room.id, secret]);
    const backers = new Set([...(givers.get(name) ?? []), ...(room.secretFrom ? [room.secretFrom] : [])]);
    givers.set(name, new Set(backers));

    const path = `/api/rooms/${encodeURIComponent(room.id)}/messages`;
    const { messages = [] } = await server.apiFetch<{ messages?: WireMessage[] }>(path);
    const key = await deriveGroupRoomKey(secret);
    let opponents = 0;
    for (const [authorId, text] of oldestTexts(messages, room)) {
      if ((await openSealed(key, text)) !== null) backers.add(authorId);
      else {
        backers.delete(authorId);
        opponents += 1;
      }
    }
    if (opponents > 0 && backers.size <= opponents) return 'wrong';
    return backers.size > 1 ? 'right' : 'open';
  }

  /** By author. */
  function oldestTexts(messages: WireMessage[], room: KeyedRoom): Map<string, string> {
    const oldest = new Map<string, string>();
    for (const wire of messages) {
      const { senderId, createdAt, keyEpoch, text, fileName, pollData } = normalizeMessage(wire);
      // Since then, this person may have written with the very secret that is in question.
      const provesNothing = senderId === getUserId() && createdAt >= (room.secretAt ?? 0);
      const sealed = [text, fileName, pollData?.question ?? ''].find(isSealed);
      if (!sealed || provesNothing || (keyEpoch ?? 1) !== epochOf(room) || oldest.has(senderId)) continue;
      oldest.set(senderId, sealed);
    }
    return oldest;
  }

  return {
    judge: (room: KeyedRoom, secret: string) => inOrder(() => judge(room, secret)),
    reset: () => givers.clear(),
  };
}

export type SecretTrials = ReturnType<typeof createSecretTrials>;
