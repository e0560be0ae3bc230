import type { Page } from 'playwright';

/** A shell outlives its page, so its state and operations stay on the test's side; the page gets only their names. */
type Operations = Record<string, (argument: never) => unknown>;

/** What the script of a stand-in builds its objects from. */
export interface ShellLink {
  operations: Record<string, (argument?: unknown) => Promise<unknown>>;
  /** Returns the unsubscribe. */
  listen(event: string, listener: (data: unknown) => void): () => void;
}

/** Makes the page start again, now inside a shell. `putOnWindow` runs in the page, before its scripts. */
export async function connectShell(page: Page, operations: Operations, putOnWindow: (link: ShellLink) => void) {
  await page.exposeFunction('callShell', (name: string, argument: never) => operations[name]?.(argument));
  // The compiler on this side may wrap functions in its helper `__name`.
  await page.addInitScript(`{
    const __name = (named) => named;
    (${putOnWindow})((${createLink})(${JSON.stringify(Object.keys(operations))}));
  }`);
  // Inside a shell the client doesn't take the page's origin for its server.
  await page.evaluate(() => localStorage.setItem('qel_server_url', location.origin));
  await page.reload();
}

function createLink(names: string[]): ShellLink {
  const call = (name: string, argument: unknown) => Reflect.get(window, 'callShell')(name, argument);
  return {
    operations: Object.fromEntries(names.map((name) => [name, (argument) => call(name, argument)])),
    listen(event, listener) {
      const handle = (received: Event) => listener((received as CustomEvent).detail);
      window.addEventListener(`shell:${event}`, handle);
      return () => window.removeEventListener(`shell:${event}`, handle);
    },
  };
}

export async function emitShellEvent(page: Page, event: string, detail?: object): Promise<void> {
  await page
    .evaluate(([name, data]) => dispatchEvent(new CustomEvent(`shell:${name}`, { detail: data })), [event, detail])
    .catch(() => undefined); // A page that is being reloaded misses the event.
}
