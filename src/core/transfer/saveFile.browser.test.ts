/*
 * Saves an HTML page from an own and from a foreign address, and collects the clicked links
 * instead of letting them act. Both the click and fetch are replaced, so nothing is really
 * downloaded or requested.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { saveFile } from './saveFile';

afterEach(() => {
  vi.restoreAllMocks();
});

it('downloads what would open as a page, wherever it lies', async () => {
  const links: HTMLAnchorElement[] = [];
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    links.push(this);
  });
  const page = new Blob(['<script>alert(1)</script>'], { type: 'text/html' });
  vi.spyOn(window, 'fetch').mockImplementation(async () => new Response(page));

  const own = URL.createObjectURL(page);
  expect(await saveFile(own, 'page.html')).toBe('Загрузка начата');
  await saveFile('https://elsewhere.example/page.html', 'a/b.html');
  expect(links.map((link) => link.download)).toEqual(['page.html', 'a_b.html']);
  // This holds for the foreign page too, because its bytes are fetched first and get a blob
  // address here.
  expect(links.every((link) => link.protocol === 'blob:')).toBe(true);

  vi.spyOn(window, 'fetch').mockResolvedValue(new Response('', { status: 403 }));
  await expect(saveFile('/uploads/a', 'a')).rejects.toThrow('Не удалось загрузить файл (HTTP 403)');
});
