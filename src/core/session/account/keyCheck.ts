import type { OwnUser } from '../../../../protocol/records';
import { Failure } from '../../failure';
import type { SessionContext } from '../context';
import { canOpenPrivateKey, fetchOwnUser } from './ownRecord';

const RETRY_MS = 3000;
/** A change whose connection broke may still land: the server answers everything within 12 s. */
const LANDING_MS = 15_000;

export interface NewKey {
  key: CryptoKey;
  kdfSalt: string;
}

/**
 * Makes sure that this device holds the key that the account uses. When a change of the key got no answer,
 * two of them lie in the vault, and only the account's salt tells which one is good.
 */
export interface KeyCheck {
  /** At each start, and when another page has changed the key: loads the account's record, and takes its key. */
  confirm(): Promise<void>;
  /** After a change without an answer: the account's record if the change has landed; else throws and keeps looking. */
  findOut(user: OwnUser, change: NewKey, problem: unknown): Promise<OwnUser>;
  stop(): void;
}

/** `onKeyLost`: the account's key isn't on this device any more. */
export function createKeyCheck(context: SessionContext, onKeyLost: () => void): KeyCheck {
  const { keyring, store, surroundings } = context;
  const { clock, server, vault } = surroundings;
  let latest = 0;
  let stopWaiting: (() => void) | undefined;
  /** For browsers whose vault can't store anything. */
  let unanswered: NewKey | null = null;

  async function findOut(user: OwnUser, change: NewKey, problem: unknown): Promise<OwnUser> {
    const current = await fetchOwnUser(server, user.id).catch(() => null);
    if (current?.kdfSalt === change.kdfSalt) return current;
    // Signed out meanwhile: nobody would end the search.
    if (store.getState().user?.id !== user.id) throw problem;
    unanswered = change;
    void confirm(current ? LANDING_MS : RETRY_MS);
    if (current) throw problem;
    throw new Failure('Сервер не ответил. Когда связь вернётся, QEL проверит, сменился ли пароль.');
  }

  async function confirm(delay = 0) {
    stop();
    const run = latest;
    const isCurrent = () => run === latest;
    if (delay > 0) await wait(delay);
    await look(isCurrent);
    const isChangeOpen = unanswered !== null || (await vault.hasPendingKey());
    if (!isChangeOpen || !isCurrent()) return;
    await wait(LANDING_MS);
    await look(isCurrent);
  }

  async function look(isCurrent: () => boolean) {
    while (isCurrent()) {
      // Nothing is sealed meanwhile with a key that may be dead.
      const isDone = await keyring.replacingMasterKey(async () => {
        const user = await fetchOwnUser(server, store.getState().user?.id).catch(() => null);
        if (user && isCurrent()) await takeKeyOf(user, isCurrent);
        return user !== null;
      });
      if (isDone) return;
      await wait(RETRY_MS);
    }
  }

  async function takeKeyOf(user: OwnUser, isCurrent: () => boolean) {
    const key = await findNewKey(user);
    if (!isCurrent()) return;
    if (key === 'lost') return onKeyLost();
    if (key) keyring.setMasterKey(key);
    context.mergeSessionUser(user);
    if (!key) return;
    unanswered = null;
    // Not awaited: what a load of the rooms brings about may wait for this check.
    void context.reloadRooms();
  }

  /** Null while the key in use is good. */
  async function findNewKey(user: OwnUser): Promise<CryptoKey | 'lost' | null> {
    const pending = await vault.settlePendingKey(user.kdfSalt);
    if (pending) return pending;
    if (unanswered?.kdfSalt === user.kdfSalt) return unanswered.key;

    const inUse = await keyring.getMasterKey();
    if (!inUse || !user.encryptedPrivateKey || (await canOpenPrivateKey(inUse, user))) return null;
    const stored = await vault.loadMasterKey();
    return stored.state === 'found' && (await canOpenPrivateKey(stored.key, user)) ? stored.key : 'lost';
  }

  function wait(ms: number): Promise<void> {
    return new Promise((resolve) => {
      const cancel = clock.after(ms, resolve);
      stopWaiting = () => {
        cancel();
        resolve();
      };
    });
  }

  /** Also when the person signs out: every look belongs to one sign-in. */
  function stop() {
    latest += 1;
    stopWaiting?.();
    stopWaiting = undefined;
  }

  return { confirm: () => confirm(), findOut, stop };
}
