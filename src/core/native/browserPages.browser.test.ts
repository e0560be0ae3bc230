import { expect, test, vi } from 'vitest';
import { browserPages } from './browserPages';

test('a page has gone once it is closed, and not before', async () => {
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
  await expect.poll(() => locks('held')).toContain(true);

  const gone = vi.fn();
  void browserPages.gone(name()).then(gone);
  await expect.poll(() => locks('pending')).toContain(true);
  expect(gone).not.toHaveBeenCalled();
  other.remove();
  await expect.poll(() => gone).toHaveBeenCalled();
});
