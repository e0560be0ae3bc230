import type { OwnUser } from '../../../../protocol/records';
import { normalizeOwnUser } from '../../../../protocol/user';
import { Unreachable } from '../../failure';
import { createLatest } from '../../tools/latest';
import { createRepeater } from '../../tools/repeat';
import { canOpenPrivateKey, fetchOwnUser, hasOwnKeys, type OwnRecord } from '../ownRecord';
import { mayStillSucceed } from '../retries';
import type { SessionContext } from '../sessionContext';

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
  findOut(user: OwnUser, change: NewKey, problem: unknown): Promise<OwnRecord>;
  /** When the person signs out: every check belongs to one sign-in. */
  stop(): void;
  /** For good: a request that fails after this starts no new check. */
  dispose(): void;
}

interface KeyCheckParts {
  /** The person as the pages of this browser last stored them. */
  readStoredUser(): OwnUser | null;
  /** The account's key isn't on this device any more. */
  onKeyLost(): void;
  /** The server doesn't tell whether a change without an answer has landed: only a sign-in can. */
  onKeyUncertain(): void;
}

export function createKeyCheck(context: SessionContext, parts: KeyCheckParts): KeyCheck {
  const { keyring, store, environment } = context;
  const { clock, server, vault } = environment;
  const checks = createLatest();
  const questions = createRepeater(clock, mayStillSucceed);
  let isDisposed = false;
  let stopWaiting: (() => void) | undefined;
  /** For browsers whose vault can't store anything. */
  let unanswered: NewKey | null = null;

  async function findOut(user: OwnUser, change: NewKey, problem: unknown): Promise<OwnRecord> {
    const current = await fetchOwnUser(server, user.id).catch(() => null);
    if (current?.kdfSalt === change.kdfSalt) return current;
    // Signed out meanwhile: nobody would end the search.
    if (store.getState().user?.id !== user.id) throw problem;
    unanswered = change;
    if (current) {
      // Where the record has no keys, waiting would tell nothing more.
      void confirm(hasOwnKeys(current) ? LANDING_MS : 0);
      throw problem;
    }
    void confirm(RETRY_MS);
    throw new Unreachable('Сервер не ответил. Когда связь вернётся, QEL проверит, сменился ли пароль.');
  }

  async function confirm(delay = 0) {
    stopLooking();
    const check = checks.begin();
    const isCurrent = () => check.isLatest() && !isDisposed;
    if (delay > 0 && isCurrent()) await wait(delay);
    await look(isCurrent);
    if (!(await isChangeOpen()) || !isCurrent()) return;
    await wait(LANDING_MS);
    await look(isCurrent);
  }

  async function isChangeOpen(): Promise<boolean> {
    return unanswered !== null || vault.hasPendingKey();
  }

  async function look(isCurrent: () => boolean) {
    // Nothing is sealed meanwhile with a key that may be dead.
    const ask = () =>
      keyring.replacingMasterKey(async () => {
        const answer = isCurrent() && (await fetchOwnUser(server, store.getState().user?.id));
        if (answer && isCurrent()) await takeKeyOf(answer, isCurrent);
      });
    if (isCurrent()) await questions.run(ask).catch(() => undefined);
  }

  async function takeKeyOf(answer: OwnRecord, isCurrent: () => boolean) {
    const isUncertain = !hasOwnKeys(answer) && (await isChangeOpen());
    if (!isCurrent()) return;
    if (isUncertain) return parts.onKeyUncertain();

    // Another page that changed the key has also stored the person with it.
    const stored = parts.readStoredUser();
    const user = normalizeOwnUser(answer, stored?.id === answer.id ? stored : (store.getState().user ?? undefined));
    const key = await findNewKey(user);
    if (!isCurrent()) return;
    if (key === 'lost') return parts.onKeyLost();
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
    const stored = await vault.loadMasterKeyFromVault();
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

  function stopLooking() {
    checks.cancel();
    questions.stop();
    stopWaiting?.();
    stopWaiting = undefined;
  }

  return {
    confirm: () => confirm(),
    findOut,
    stop() {
      unanswered = null;
      stopLooking();
    },
    dispose() {
      isDisposed = true;
      stopLooking();
    },
  };
}
