import { deriveGroupRoomKey } from '../../../../protocol/crypto/derive';
import { openSealed } from '../../../../protocol/crypto/texts';
import { readList, readRecord, readText } from '../../../../protocol/untrusted';
import type { ServerAccess } from '../../server/serverAccess';
import { createMutex } from '../../tools/mutex';
import type { KeyedRoom } from '../keyring';

/** "open" while too little has been written, "doubtful" while as many speak against it as for it, and not the owner. */
export type Verdict = 'right' | 'wrong' | 'open' | 'doubtful';

/**
 * Any member can hand over a wrong secret, or write something that no secret opens. So people are counted, not messages:
 * each stands for the secret of their oldest message, or else for the one that they have handed over.
 */
export function createSecretTrials(server: ServerAccess) {
  /** Who has handed over a secret, by room and secret. */
  const givers = new Map<string, Set<string>>();
  /** A first sign-in with many invitations must not hold up everything else. */
  const inOrder = createMutex();

  async function judge(room: KeyedRoom, secret: string): Promise<Verdict> {
    const name = JSON.stringify([room.id, secret]);
    const backers = new Set([...(givers.get(name) ?? []), ...(room.secretFrom ? [room.secretFrom] : [])]);
    givers.set(name, new Set(backers));

    const { proofs } = await server.apiFetch(`/api/rooms/${encodeURIComponent(room.id)}/key-proofs`);
    const key = await deriveGroupRoomKey(secret);
    let opponents = 0;
    let isOwnerAgainst = false;
    for (const proof of readList(proofs).map(readRecord)) {
      const authorId = readText(proof?.authorId);
      const isOpened = (await openSealed(key, readText(proof?.text))) !== null;
      // Whoever made the group decides: anybody else could bring in any number of accounts to speak against the secret.
      if (isOpened && authorId === room.createdBy) return 'right';
      if (isOpened) backers.add(authorId);
      else {
        backers.delete(authorId);
        opponents += 1;
        isOwnerAgainst ||= authorId === room.createdBy;
      }
    }
    if (opponents > 0 && backers.size <= opponents) {
      return backers.size === opponents && !isOwnerAgainst ? 'doubtful' : 'wrong';
    }
    return backers.size > 1 ? 'right' : 'open';
  }

  return {
    judge: (room: KeyedRoom, secret: string) => inOrder(() => judge(room, secret)),
    reset: () => givers.clear(),
  };
}

export type SecretTrials = ReturnType<typeof createSecretTrials>;
