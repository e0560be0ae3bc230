import { readUserFields } from '../../../../protocol/user';
import { createAbortError, namingStatus } from '../../failure';
import type { TextStorage } from '../../platform';
import { isRunning } from '../../runningWork';
import { createIdempotent } from '../../tools/idempotent';
import { createLatest } from '../../tools/latest';
import { changeOwnRecord, fetchOwnUser } from '../ownRecord';
import type { AuthRequest } from '../session';
import type { KeptAtLogout, SessionContext } from '../sessionContext';
import { createKeyCheck } from './keyCheck';
import { createMasterKeyChange } from './masterKeyChange';
import { signIn } from './signIn';
import { storedUser } from './storedUser';
import { endToken } from './tokenRequests';

/** What the rest of the session does when somebody signs out. Nothing here may wait. */
export interface SignOutSteps {
  /** Whether texts lie on the device that nobody has sent. */
  hasDrafts(): boolean;
  /** First, while token and channel still stand: abilities (a call is left), then transfers. */
  stop(): void;
  /** Last: lists, open room, drafts. */
  forget(kept: KeptAtLogout): void;
}

/** The life of an account on this device. */
export interface Account {
  /** Restores the person who was signed in. */
  restore(): Promise<void>;
  auth(request: AuthRequest): Promise<void>;
  /** Never fails and waits for nothing. `notice` tells the sign-in screen why. */
  logout(notice?: string, kept?: KeptAtLogout): void;
  /** The server has ended this session without saying why. */
  sessionRefused(): void;
  /** After each connect: takes over what this person has changed on other devices meanwhile. */
  catchUp(): Promise<void>;
  changePassword(oldPassword: string, newPassword: string): Promise<void>;
  dispose(): void;
}

/** What tells of this person's chats. */
const TRACES = /^qel_(picture_sizes|recent_emojis(_.*)?)$/;
/** Another page signs out in several steps: until then the device doesn't hold yet what it leaves there. */
const SIGN_OUT_MS = 500;
const NO_KEY_TEXT = 'На этом устройстве нет ключа шифрования. Войдите с паролем ещё раз.';
const UNCERTAIN_KEY_TEXT =
  'Сервер не подтвердил смену ключа шифрования. Войдите ещё раз: с новым паролем, если меняли его, или с прежним.';
const SESSION_ENDED_TEXT = 'Сеанс завершён. Войдите ещё раз.';
const FILES_LOST_TEXT = 'Неотправленные файлы и записи пропали.';
const TEXT_LOST_TEXT = 'Недописанные сообщения пропали.';

export function createAccount(context: SessionContext, steps: SignOutSteps): Account {
  const { keyring, store, environment } = context;
  const { clock, pages, server, shell, storage, vault } = environment;
  const stored = storedUser(storage);
  const keyCheck = createKeyCheck(context, {
    readStoredUser: stored.load,
    onKeyLost: askForPassword,
    onKeyUncertain: () => leave('everything', UNCERTAIN_KEY_TEXT),
  });
  const masterKeyChange = createMasterKeyChange(context, keyCheck);
  /** Only the newest sign-in may store anything; signing out ends them all. */
  const attempts = createLatest();
  const registeringOnce = createIdempotent<string>();
  /** That of this page's session. Another page may have signed in since and stored its own. */
  let sessionToken = '';
  const followed = [
    vault.onKeyReplaced(() => void followOtherPage()),
    pages.onStored((name) => name === 'qel_user' && clock.after(SIGN_OUT_MS, followSignOut)),
  ];

  async function restore() {
    const user = stored.load();
    const token = server.getAuthToken();
    if (!user || !token || store.getState().user) return;
    if (!vault.hasVaultKeyHint()) return askForPassword();

    sessionToken = token;
    context.setSessionUser(user);
    const content = await vault.loadMasterKeyFromVault();
    if (sessionToken !== token) return;
    if (content.state === 'empty') askForPassword();
    else void keyCheck.confirm();
  }

  /** Without the key everything would look locked. */
  function askForPassword() {
    leave('everything', NO_KEY_TEXT);
  }

  async function auth(request: AuthRequest) {
    const attempt = attempts.begin();
    store.setState({ authNotice: null });
    const { user, token, masterKey } = await signIn(server, context.getPolicy(), request, registeringOnce);
    if (!attempt.isLatest() || request.signal?.aborted) {
      endToken(server, token);
      throw createAbortError();
    }
    keyring.reset();
    server.setAuthToken(token);
    sessionToken = token;
    keyring.setMasterKey(masterKey);
    // The other pages follow as soon as the key is there, and need to know whose it is.
    stored.save(user);
    // Shown only then: whoever reloads the page at once must not be asked for the password again.
    await vault.saveMasterKeyToVault(masterKey);
    if (!attempt.isLatest()) {
      endToken(server, token);
      throw createAbortError();
    }
    context.setSessionUser(user);
    if (user.kdfVersion !== 4) void masterKeyChange.upgradeKdf(user.id, request.password);
  }

  function leave(kept: KeptAtLogout, notice?: string) {
    attempts.cancel();
    const token = server.getAuthToken();
    // What lies on the device belongs to another page's newer session: only this page forgets.
    const isReplaced = Boolean(sessionToken && token && token !== sessionToken);
    const newerUser = isReplaced ? stored.load() : null;
    sessionToken = '';
    const losesDrafts = kept !== 'everything' && !isReplaced && steps.hasDrafts();
    const losses = [isRunning('files') && FILES_LOST_TEXT, (isRunning('text') || losesDrafts) && TEXT_LOST_TEXT];
    // Whoever signs out has been asked.
    const notices = [notice, ...(kept === 'nothing' ? [] : losses)].filter(Boolean);

    const clearDevice = [
      () => endToken(server, token),
      () => server.setAuthToken(null),
      () => kept === 'everything' || forgetTraces(storage),
      () => void vault.clearKeyVault(),
      () => shell.clearSession(),
    ];
    attemptAll([
      () => steps.stop(),
      () => keyCheck.stop(),
      ...(isReplaced ? [] : clearDevice),
      () => keyring.reset(),
      () => steps.forget(isReplaced ? 'everything' : kept),
      () => context.setSessionUser(null),
      () => newerUser && stored.save(newerUser),
      () => store.setState({ authNotice: notices.join(' ') || null }),
    ]);
    if (isReplaced) void restore();
  }

  function sessionRefused() {
    // When another device renews the keys of an older account, the sessions with the old ones end.
    if (store.getState().user?.kdfVersion !== 4) askForPassword();
    else leave('sealed messages', SESSION_ENDED_TEXT);
  }

  async function catchUp() {
    const request = fetchOwnUser(server, store.getState().user?.id);
    const profile = request.then((record) => ({ user: readUserFields(record) }));
    const user = await changeOwnRecord(context, profile);
    const { kdfSalt } = await request;
    // A server that was restored from a backup may know an earlier password. Nobody could open what the newer key seals.
    if (user && kdfSalt && kdfSalt !== user.kdfSalt) void keyCheck.confirm();
  }

  /** Another page of this browser signed in or changed the master key. */
  async function followOtherPage() {
    if (!store.getState().user) return;
    if (server.getAuthToken() !== sessionToken) return leave('everything');
    await keyCheck.confirm();
  }

  /** Another page has signed out. The server tells this one too, but not without a connection. */
  function followSignOut() {
    if (sessionToken && !server.getAuthToken()) leave('everything');
  }

  return {
    restore,
    auth,
    logout: (notice, kept = 'nothing') => leave(kept, notice),
    sessionRefused,
    catchUp,
    changePassword: (oldPassword, newPassword) =>
      namingStatus(masterKeyChange.changePassword(oldPassword, newPassword), 'Не удалось сменить пароль'),
    dispose() {
      attempts.cancel();
      sessionToken = '';
      for (const stop of followed) stop();
      keyCheck.dispose();
    },
  };
}

/** Signing out can't fail: each step stands for itself. */
function attemptAll(all: (() => unknown)[]) {
  for (const step of all) {
    try {
      step();
    } catch (error) {
      console.warn('Logout step failed:', error);
    }
  }
}

function forgetTraces(storage: TextStorage) {
  for (const name of storage.names()) {
    if (TRACES.test(name)) storage.removeItem(name);
  }
}
