import { createStore, type StoreApi } from 'zustand/vanilla';
import { failureText, isAbortError } from '../core/failure';
import type { AuthRequest, Session } from '../core/session/session';
import { createLatest } from '../core/tools/latest';

export interface SignInState {
  mode: AuthRequest['mode'];
  username: string;
  displayName: string;
  password: string;
  error: string | null;
  busy: boolean;
  /** The step that runs, or "" for the screen's own word. */
  status: string;
  serverAddress: string;
  serverError: string | null;
  /** Asks whether a server answers at the typed address. */
  serverBusy: boolean;
}

/** Where the two screens differ. */
export interface SignInRules {
  /** After this time without a further step the button can be used again, while the attempt goes on. */
  patienceMs?: number;
  /** Signing in also takes over the server address that stands in its field. */
  takesTypedServer: boolean;
  /** For errors without a sentence of their own. */
  unknownFailure: string;
  /** For the platform's bare network error, where the screen tells it from the others. */
  networkFailure?: string;
}

export interface SignInForm {
  readonly store: StoreApi<SignInState>;
  edit(fields: Partial<Pick<SignInState, 'username' | 'displayName' | 'password' | 'serverAddress'>>): void;
  setMode(mode: SignInState['mode']): void;
  submit(): Promise<void>;
  /** Takes the typed address if a server answers there; the answer says whether it is in effect. */
  saveServer(): Promise<boolean>;
  /** Back to the server that the page came from, or the one the shell was built for. */
  resetServer(): Promise<boolean>;
}

export const compactRules: SignInRules = {
  patienceMs: 16_000,
  takesTypedServer: true,
  unknownFailure: 'Ошибка авторизации',
  networkFailure: 'Нет соединения с сервером. Проверьте интернет или адрес сервера.',
};

export const wideRules: SignInRules = {
  takesTypedServer: false,
  unknownFailure: 'Ошибка соединения с сервером',
};

/** What both sign-in screens do. */
export function createSignInForm(session: Session, rules: SignInRules): SignInForm {
  const { server, clock } = session.environment;
  const store = createStore<SignInState>(() => ({
    mode: 'login',
    username: '',
    displayName: '',
    password: '',
    error: null,
    busy: false,
    status: '',
    serverAddress: server.getServerUrl(),
    serverError: null,
    serverBusy: false,
  }));
  const set = store.setState;
  const attempts = createLatest();
  let formLeft = new AbortController();
  let saving: { address: string; done: Promise<boolean> } | null = null;

  function setMode(mode: SignInState['mode']): void {
    // What still runs belongs to the other form.
    attempts.cancel();
    formLeft.abort();
    formLeft = new AbortController();
    session.clearAuthNotice();
    set({ mode, error: null, busy: false });
  }

  async function submit(): Promise<void> {
    session.clearAuthNotice();
    const { mode, username, displayName, password } = store.getState();
    if (!username.trim() || !password) return set({ error: 'Введите @username и пароль' });

    const { isLatest } = attempts.begin();
    const { signal } = formLeft;
    /** Of several attempts only the newest may write. */
    const report = (fields: Partial<SignInState>) => {
      if (isLatest()) set(fields);
    };
    set({ error: null, busy: true, status: '' });
    let stopWaiting = () => {};
    const bePatient = () => {
      stopWaiting();
      if (!rules.patienceMs) return;
      stopWaiting = clock.after(rules.patienceMs, () =>
        report({ busy: false, error: 'Превышено время ожидания сервера. Проверьте адрес сервера и интернет.' }),
      );
    };
    bePatient();

    try {
      if ((rules.takesTypedServer || !server.getServerUrl()) && !(await saveServer())) {
        return report({ error: store.getState().serverError });
      }
      await session.auth({
        mode,
        username,
        password,
        displayName: displayName.trim(),
        signal,
        onStatus: (text) => {
          bePatient();
          report({ status: /шифр|ключ|e2ee/i.test(text) ? '' : text });
        },
      });
    } catch (error) {
      if (isAbortError(error)) return;
      console.error('Auth error:', error);
      const isNetworkError = error instanceof Error && error.message === 'Failed to fetch';
      report({ error: failureText(error, (isNetworkError && rules.networkFailure) || rules.unknownFailure) });
    } finally {
      stopWaiting();
      report({ busy: false });
    }
  }

  function saveServer(): Promise<boolean> {
    const address = store.getState().serverAddress.trim();
    // Leaving the field and pressing the button come together.
    if (saving?.address === address) return saving.done;
    const done = changeServer(address);
    saving = { address, done };
    return done.finally(() => {
      if (saving?.done === done) saving = null;
    });
  }

  async function changeServer(address: string): Promise<boolean> {
    const inEffect = server.getServerUrl();
    if (address && address === inEffect) {
      set({ serverError: null });
      return true;
    }
    set({ serverError: null, serverBusy: true });
    try {
      await session.changeServer(address);
      // Typed on meanwhile: that text stays.
      if (store.getState().serverAddress.trim() === address) set({ serverAddress: server.getServerUrl() });
      return true;
    } catch (error) {
      set({ serverError: failureText(error, 'Не удалось сохранить адрес сервера') });
      return false;
    } finally {
      set({ serverBusy: false });
    }
  }

  return {
    store,
    edit: (fields) => set(fields),
    setMode,
    submit,
    saveServer,
    resetServer() {
      set({ serverAddress: '' });
      return saveServer();
    },
  };
}
