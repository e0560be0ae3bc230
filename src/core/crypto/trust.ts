import { computePublicKeyFingerprint } from '../../../protocol/crypto/keyPair';
import { readNumber, readRecord, readText } from '../../../protocol/untrusted';
import type { TextStorage } from '../platform';
import { quietStorage } from './quietStorage';

export interface TofuEntry {
  fingerprint: string;
  firstSeenAt: number;
  lastVerifiedAt: number;
}

export type TrustVerdict =
  | { status: 'new' | 'trusted'; fingerprint: string }
  | { status: 'changed'; fingerprint: string; previousFingerprint: string };

/** Remembers the first key seen of each person, also after signing out, and tells when it is another one. */
export interface TrustStore {
  verifyOrTrustPeerKey(peerId: string, publicKeyJwk: string): Promise<TrustVerdict>;
  /** The person at the screen has confirmed the changed key. */
  acceptNewPeerKey(peerId: string, publicKeyJwk: string): Promise<void>;
}

const TOFU_PEER_KEYS_STORAGE = 'qel_tofu_peer_keys_v1';

export function createTrustStore(storage: TextStorage, now: () => number = Date.now): TrustStore {
  const texts = quietStorage(storage);

  function readTofuStore(): Map<string, TofuEntry> {
    const entries = new Map<string, TofuEntry>();
    for (const [peerId, value] of Object.entries(readRecord(texts.getItem(TOFU_PEER_KEYS_STORAGE)) ?? {})) {
      const entry = readRecord(value);
      const fingerprint = readText(entry?.fingerprint);
      if (!entry || !fingerprint) continue;
      entries.set(peerId, {
        fingerprint,
        firstSeenAt: readNumber(entry.firstSeenAt) || now(),
        lastVerifiedAt: readNumber(entry.lastVerifiedAt) || now(),
      });
    }
    return entries;
  }

  function remember(peerId: string, entry: TofuEntry): void {
    const entries = readTofuStore().set(peerId, entry);
    texts.setItem(TOFU_PEER_KEYS_STORAGE, JSON.stringify(Object.fromEntries(entries)));
  }

  return {
    async verifyOrTrustPeerKey(peerId, publicKeyJwk) {
      const fingerprint = await computePublicKeyFingerprint(publicKeyJwk);
      const previous = readTofuStore().get(peerId);
      if (previous && previous.fingerprint !== fingerprint) {
        return { status: 'changed', fingerprint, previousFingerprint: previous.fingerprint };
      }
      if (peerId && fingerprint) {
        remember(peerId, { fingerprint, firstSeenAt: previous?.firstSeenAt ?? now(), lastVerifiedAt: now() });
      }
      return { status: previous ? 'trusted' : 'new', fingerprint };
    },

    async acceptNewPeerKey(peerId, publicKeyJwk) {
      const fingerprint = await computePublicKeyFingerprint(publicKeyJwk);
      if (peerId && fingerprint) remember(peerId, { fingerprint, firstSeenAt: now(), lastVerifiedAt: now() });
    },
  };
}
