/*
 * Compares the fingerprint of a person's public key with the one stored under their id. An unknown
 * person's key is stored at once, a matching one gets a fresh time, and a different one is
 * reported without touching the entry. Only acceptNewPeerKey replaces a stored fingerprint with
 * another, so the caller has to ask the person first.
 */
import { computePublicKeyFingerprint } from '../../../protocol/crypto/keyPair';
import { readNumber, readRecord, readText } from '../../../protocol/untrusted';
import type { TextStorage } from '../platform';
import { storedValue, type TextForm } from '../tools/storedValue';

export interface TofuEntry {
  fingerprint: string;
  /**
   * Kept when the same key is seen again, started anew when a changed key is accepted.
   */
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

type TofuEntries = ReadonlyMap<string, TofuEntry>;

export function createTrustStore(storage: TextStorage, now: () => number = Date.now): TrustStore {
  const form: TextForm<TofuEntries> = {
    read: (text) => readEntries(text, now()),
    write: (entries) => JSON.stringify(Object.fromEntries(entries)),
  };
  const stored = storedValue({ storage, key: 'qel_tofu_peer_keys_v1', form, otherwise: new Map() });

  function remember(peerId: string, entry: TofuEntry): void {
    // Works on a copy, since load may hand out the shared empty map given as `otherwise`. Loading
    // and saving happen without an await between them, so two checks running on this page don't
    // lose each other's entries.
    stored.save(new Map(stored.load()).set(peerId, entry));
  }

  return {
    async verifyOrTrustPeerKey(peerId, publicKeyJwk) {
      const fingerprint = await computePublicKeyFingerprint(publicKeyJwk);
      const previous = stored.load().get(peerId);
      // Returns before anything is written, so the verdict stays 'changed' on each later call
      // until the key is accepted. A key without a readable fingerprint also ends here when one is
      // stored.
      if (previous && previous.fingerprint !== fingerprint) {
        return { status: 'changed', fingerprint, previousFingerprint: previous.fingerprint };
      }
      // An unreadable key gives an empty fingerprint and is not remembered; the person's next
      // readable key is then still the first.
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

/**
 * Skips what it can't use entry by entry, so one damaged person doesn't cost the others. A missing
 * or zero time becomes the current one.
 */
function readEntries(text: string, now: number): TofuEntries {
  const entries = new Map<string, TofuEntry>();
  for (const [peerId, value] of Object.entries(readRecord(text) ?? {})) {
    const entry = readRecord(value);
    const fingerprint = readText(entry?.fingerprint);
    if (!entry || !fingerprint) continue;
    entries.set(peerId, {
      fingerprint,
      firstSeenAt: readNumber(entry.firstSeenAt) || now,
      lastVerifiedAt: readNumber(entry.lastVerifiedAt) || now,
    });
  }
  return entries;
}
