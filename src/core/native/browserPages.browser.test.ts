/*
 * Checks in a real browser that a page's lock passes to the waiting ones in turn. An iframe plays
 * the other page: it loads the module anew, so it has a name and a lock of its own.
 */
import { expect, test, vi } from 'vitest';
import { browserPages } from './browserPages';

test('once a page is closed, and not before, one of the others takes over', async () => {
  const other = document.createElement('iframe');
  const code = new URL('./browserPages.ts', import.meta.url);
  other.srcdoc = `<script type="module">
    import { browserPages } from '${code}';
    document.title = browserPages.own;
  </script>`;
  document.body.append(other);
  const name = () => other.contentDocument?.title ?? '';
  await expect.poll(name).not.toBe('');
  const locks = async (state: 'held' | 'pending') =>
    (await navigator.locks.query())[state]?.map((lock) => lock.name?.endsWith(name()));
  // Without this wait the requests below could come before the iframe's lock and be granted at
  // once.
  await expect.poll(() => locks('held')).toContain(true);

  const [signedOut, heir, third] = [vi.fn(() => false), vi.fn(() => true), vi.fn(() => true)];
  for (const takeOver of [signedOut, heir, third]) browserPages.whenGone(name(), takeOver);
  await expect.poll(() => locks('pending')).toContain(true);
  expect(signedOut).not.toHaveBeenCalled();
  other.remove();
  await expect.poll(() => heir).toHaveBeenCalled();
  expect(signedOut).toHaveBeenCalled();
  // The heir returned true and so keeps the lock for 2000 ms more, while `signedOut` returned
  // false and passed it on at once.
  expect(third).not.toHaveBeenCalled();
  await expect.poll(() => third).toHaveBeenCalled();
});

test('a browser that refuses channels opens the page all the same', async () => {
  vi.stubGlobal('BroadcastChannel', () => {
    throw new DOMException('Blocked', 'SecurityError');
  });
  // The query makes a second copy of the module, which opens its channel while the stub is in
  // place.
  const code = './browserPages?blocked';
  const { browserPages: alone } = await import(/* @vite-ignore */ code);
  expect(() => alone.tell({})).not.toThrow();
  vi.unstubAllGlobals();
});
