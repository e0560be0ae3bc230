/*
 * Opens a browser tab through the DevTools protocol and offers navigation and evaluation on it.
 * Commands travel as JSON text inside messages of the browser's session, and what comes back
 * arrives as events, which a shared map leads to the promise waiting for them. Each waiter is
 * registered before its command is sent, so a quick answer can't be missed.
 */
import type { Browser } from 'playwright';

interface Answer {
  id?: number;
  error?: { message: string };
  result?: { result?: { value: unknown }; exceptionDetails?: { exception: { description: string } } };
}

/**
 * A page that Playwright doesn't watch. In its own pages the browser keeps a copy of every response for it,
 * which would count as the app's time where responses are large.
 */
export async function openUnwatchedPage(browser: Browser) {
  const session = await browser.newBrowserCDPSession();
  const { targetId } = await session.send('Target.createTarget', { url: 'about:blank' });
  const { sessionId } = await session.send('Target.attachToTarget', { targetId, flatten: false });
  // Answers are found by the id of their command, events by their method name. A new waiter
  // replaces an earlier one under the same key, so two `goto` calls mustn't overlap.
  const pending = new Map<number | string | undefined, (answer: Answer) => void>();
  session.on('Target.receivedMessageFromTarget', ({ message }) => {
    const answer: Answer & { method?: string } = JSON.parse(message);
    pending.get(answer.id ?? answer.method)?.(answer);
  });
  const waitFor = (key: number | string) => new Promise<Answer>((resolve) => pending.set(key, resolve));

  let lastId = 0;
  async function send(method: string, params: object = {}): Promise<unknown> {
    const id = ++lastId;
    const answered = waitFor(id);
    await session.send('Target.sendMessageToTarget', { sessionId, message: JSON.stringify({ id, method, params }) });
    const { error, result } = await answered;
    // Either the protocol refused the command or the evaluated code threw; both reject the
    // caller's promise.
    const failure = error?.message ?? result?.exceptionDetails?.exception.description;
    if (failure) throw new Error(failure);
    return result?.result?.value;
  }

  // The browser reports load events only once this domain is enabled, so it has to precede any
  // `goto`.
  await send('Page.enable');
  await send('Emulation.setDeviceMetricsOverride', { width: 390, height: 844, deviceScaleFactor: 2, mobile: true });
  return {
    goto: (url: string) => Promise.all([waitFor('Page.loadEventFired'), send('Page.navigate', { url })]),
    evaluate: <Result>(expression: string) =>
      send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true }) as Promise<Result>,
  };
}
