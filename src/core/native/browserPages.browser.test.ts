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
  const name = await vi.waitUntil(() => other.contentDocument?.title);

  const gone = vi.fn();
  void browserPages.gone(name).then(gone);
  await vi.waitUntil(async () => (await navigator.locks.query()).pending?.length);
  expect(gone).not.toHaveBeenCalled();
  other.remove();
  await vi.waitFor(() => expect(gone).toHaveBeenCalled());
});
