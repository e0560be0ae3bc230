/**
 * The Android shell puts this on the window before the page's scripts run, as `qelShell`. Its plugins
 * answer with promises; older shells lack some of their methods, so every method may be missing.
 */
interface Shell {
  platform: 'android' | 'ios';
  plugins: Record<string, object>;
}

interface ListenerHandle {
  remove(): Promise<void>;
}

export type ShellPlugin<Methods> = Partial<Methods> & {
  addListener?(event: string, listener: (data: never) => void): Promise<ListenerHandle>;
};

interface ShellWindow {
  qelShell?: Shell;
  /** Stands in for the shell's call plugin, also in a plain browser. */
  __QEL_TEST_CALL_PLUGIN__?: object;
}

const shellWindow = globalThis as ShellWindow;

export function shellPlatform(): Shell['platform'] | null {
  return shellWindow.qelShell?.platform ?? null;
}

/** The client runs inside the Android shell. */
export const isNative = shellPlatform() !== null;

export function shellPlugin<Methods>(name: string): ShellPlugin<Methods> | null {
  return (shellWindow.qelShell?.plugins[name] as ShellPlugin<Methods> | undefined) ?? null;
}

/** The product's own plugin. */
export function getCallPlugin<Methods>(): ShellPlugin<Methods> | null {
  return shellPlugin<Methods>('QelCall');
}

export function hasSubstituteCallPlugin(): boolean {
  return Boolean(shellWindow.__QEL_TEST_CALL_PLUGIN__);
}

/** The same, but a substitute on the window comes first. */
export function getDynamicCallPlugin<Methods>(): ShellPlugin<Methods> | null {
  return (shellWindow.__QEL_TEST_CALL_PLUGIN__ as ShellPlugin<Methods> | undefined) ?? getCallPlugin<Methods>();
}

/** The shell's answer, or the neutral one when there is no shell, the method is missing or it fails. */
export async function queryShell<Answer>(query: () => Promise<Answer> | undefined, neutral: Answer): Promise<Answer> {
  try {
    return (await query()) ?? neutral;
  } catch {
    return neutral;
  }
}

/** For what the shell should know or do, if it can: nothing depends on it. */
export async function callShell(call: () => Promise<unknown> | undefined): Promise<void> {
  await queryShell<unknown>(call, undefined);
}

/** A shell words its failures for people, but not always as an `Error`. */
export function shellErrorText(error: unknown, fallback: string): string {
  const { message } = (error ?? {}) as { message?: unknown };
  return (typeof message === 'string' && message) || fallback;
}

/** Subscribes to a plugin's event; the returned function ends it. */
export function onPluginEvent<Data>(
  plugin: ShellPlugin<unknown> | null,
  event: string,
  listener: (data: Data) => void,
): () => void {
  let isOpen = true;
  const handle = queryShell<ListenerHandle | undefined>(
    // The handle takes a while to come, so an event may still arrive after the end.
    () => plugin?.addListener?.(event, (data: Data) => isOpen && listener(data)),
    undefined,
  );
  return () => {
    isOpen = false;
    void callShell(() => handle.then((listening) => listening?.remove()));
  };
}
