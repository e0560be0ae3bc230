import { useEffect, useRef, useState } from 'react';
import { createStore } from 'zustand/vanilla';
import { createTrustStore, type TrustVerdict } from '../core/crypto/trust';
import { perSession } from '../core/session/perSession';
import type { Session } from '../core/session/session';
import { useAction } from '../widgets/notices/useAction';
import { useSession, useSessionState } from '../widgets/session/SessionProvider';

interface Verdict {
  safetyNumber: string;
  status: TrustVerdict['status'];
}

export interface KeyCheck extends Verdict {
  isAccepting: boolean;
  /** Trusts the changed key from now on. */
  accept(): void;
}

const trustOf = perSession(({ environment }) => createTrustStore(environment.storage, () => environment.clock.now()));

/** The keys that were accepted last. A profile can lie over the chat's details, and both warn of the same key. */
const acceptedKeys = createStore<{ keys: string } | null>(() => null);

/**
 * Compares a person's key with the one this device remembers, and remembers it on first sight.
 * Null while the check runs, and when either side has no usable key.
 */
export function useKeyCheck(peerId: string, peerKey: string | undefined): KeyCheck | null {
  const session = useSession();
  const ownKey = useSessionState(({ user }) => user?.encryptedPrivateKey);
  const keys = [peerId, peerKey, ownKey].join('\n');
  const [checked, setChecked] = useState<{ keys: string; verdict: Verdict | null } | null>(null);
  const { busy, attempt } = useAction();
  // The store says "new" only once, so an effect that runs twice must not ask twice.
  const request = useRef<{ keys: string; answer: Promise<Verdict | null> }>(null);

  useEffect(() => {
    if (!peerKey || !ownKey) return undefined;
    if (request.current?.keys !== keys) request.current = { keys, answer: checkKey(session, peerId, peerKey) };
    let isCurrent = true;
    void request.current.answer.then((verdict) => isCurrent && setChecked({ keys, verdict }));
    return () => {
      isCurrent = false;
    };
  }, [session, keys, peerId, peerKey, ownKey]);

  useEffect(
    () =>
      acceptedKeys.subscribe((accepted) =>
        setChecked((old) =>
          old?.verdict && old.keys === accepted?.keys
            ? { ...old, verdict: { ...old.verdict, status: 'trusted' } }
            : old,
        ),
      ),
    [],
  );

  if (!peerKey || checked?.keys !== keys || !checked.verdict) return null;
  const accept = () =>
    void attempt(async () => {
      await trustOf(session).acceptNewPeerKey(peerId, peerKey);
      acceptedKeys.setState({ keys }, true);
    }, 'Не удалось подтвердить ключ');
  return { ...checked.verdict, isAccepting: busy, accept };
}

async function checkKey(session: Session, peerId: string, publicKeyJwk: string): Promise<Verdict | null> {
  try {
    const [safetyNumber, { status }] = await Promise.all([
      session.safetyNumber(publicKeyJwk),
      trustOf(session).verifyOrTrustPeerKey(peerId, publicKeyJwk),
    ]);
    return safetyNumber ? { safetyNumber, status } : null;
  } catch {
    return null;
  }
}
