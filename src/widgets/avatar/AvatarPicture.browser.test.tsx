/*
 * Renders avatar pictures in a real browser and checks what the page ends up showing: the decoded
 * size, the address, the fallback. Copies are made after mounting, so most checks poll. The cache
 * of copies outlives a test, but object URLs are new for each file, so a test meets a cached copy
 * only if it shows the same address twice.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { SessionProvider } from '../session/SessionProvider';
import { BLACK, DAMAGED, sampleGif, WHITE } from '../testing/sampleGif';
import { samplePhoto } from '../testing/samplePhoto';
import { standInSession } from '../testing/standInSession';
import { Avatar } from './Avatar';
import { AvatarPicture } from './AvatarPicture';

const show = (url: string, { moves = false, session = standInSession() } = {}) =>
  render(
    <SessionProvider session={session}>
      <AvatarPicture url={url} name="Поход" moves={moves} fallback="ПО" />
    </SessionProvider>,
  );
/**
 * Null until an img exists, and zeros until it has loaded, so a poll simply goes on. Only the
 * first img counts.
 */
const sizeOfShown = () => {
  const picture = document.querySelector('img');
  return picture && [picture.naturalWidth, picture.naturalHeight];
};

// The photo's short side goes to 240: 3840 * 240 / 2160 is 426.7, shown as 427. The strip is
// scaled by 0.12 to 960 by 24, or its length would grow out of proportion.
test.each([
  ['a photo in its whole size', () => samplePhoto(3840, 2160), [427, 240]],
  ['a long strip', () => samplePhoto(8000, 200), [960, 24]],
  ['an animation', async () => sampleGif(600, [BLACK, WHITE], true), [240, 240]],
])('of %s a list shows a small still copy, at once when it comes up again', async (_, open, size) => {
  const url = URL.createObjectURL(await open());
  const first = await show(url);
  await expect.poll(sizeOfShown).toEqual(size);
  await first.unmount();
  // Spying twice on one function can hand back the earlier spy with its calls, so they are
  // cleared.
  const load = vi.spyOn(window, 'fetch').mockClear();
  await show(url);
  // Not polled on purpose: the copy is read from the cache in the first render.
  expect(document.querySelector('img')?.src).toMatch(/^data:image/);
  expect(load).not.toHaveBeenCalled();
});

test('of a long animation only the start is loaded', async () => {
  // Padding that takes the file well past the first 1 MB, which is all that copyFace asks for at
  // first.
  const remarks = new Uint8Array(3 * 1024 * 1024);
  const url = URL.createObjectURL(new Blob([sampleGif(600, [BLACK, WHITE], true).slice(0, -1), remarks]));
  const load = vi.spyOn(window, 'fetch').mockClear();
  await show(url);
  await expect.poll(sizeOfShown).toEqual([240, 240]);
  // Headers can still be read after the body is used up. A single entry of 1048576 proves that no
  // second request fetched the rest.
  const files = await Promise.all(
    load.mock.results.map(async ({ value }) => (await value).headers.get('content-length')),
  );
  expect(files).toEqual([String(1024 * 1024)]);
});

test('one that leaves while it loads holds up no other with the same face', async () => {
  const url = URL.createObjectURL(await samplePhoto(3840, 2160));
  const first = await show(url);
  await show(url);
  // Unmounting aborts the first copy while the second waits for the same address; the second must
  // then make it itself.
  await first.unmount();
  await expect.poll(sizeOfShown).toEqual([427, 240]);
});

test('where somebody looks at it, it moves', async () => {
  const url = URL.createObjectURL(sampleGif(600, [BLACK, WHITE], true));
  await show(url, { moves: true });
  // Exactly one address: the still copy has to go once the moving picture has loaded.
  await expect.poll(() => [...document.querySelectorAll('img')].map(({ src }) => src)).toEqual([url]);
  await expect.element(page.getByAltText('Поход')).toHaveStyle({ opacity: '1' });
});

test('a drawing from another server shows as it is', async () => {
  const url = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')}`;
  await show(url);
  await expect.element(page.getByAltText('Поход')).toHaveStyle({ opacity: '1' });
});

test.each([
  ['a damaged one', sampleGif(400, [DAMAGED, DAMAGED])],
  ['an animation without a frame', new Blob(['RIFF\0\0\0\0WEBPVP8X\n\0\0\0\x02\0\0\0', new Uint8Array(6)])],
  ['one that unpacks to hundreds of megabytes', sampleGif(9000)],
])('%s gives way to the fallback: an img would try it again with each frame', async (_, file) => {
  await show(URL.createObjectURL(file));
  await expect.element(page.getByText('ПО')).toBeVisible();
});

test('a picture that a lost connection has broken loads again with the next one', async () => {
  const onError = vi.fn();
  // Error events of an img don't bubble, so the document hears them only while capturing.
  document.addEventListener('error', onError, true);
  onTestFinished(() => document.removeEventListener('error', onError, true));
  // The store is taken out of one session and put into the shown one, so that the test can switch
  // its connection.
  const { store } = standInSession({ connected: true });
  await show('data:image/png,broken', { session: standInSession({}, { store }) });
  await expect.poll(() => onError).toHaveBeenCalledOnce();
  const reconnect = () => {
    store.setState({ connected: false });
    store.setState({ connected: true });
    return onError.mock.calls.length;
  };
  // Each poll drops and restores the connection again, because the picture listens only after its
  // failure has been rendered and could miss a single change.
  await expect.poll(reconnect).toBeGreaterThan(1);
});

test('a picture from the server stands before the sign of a room', async () => {
  const url = URL.createObjectURL(await samplePhoto(300, 300));
  const { container } = await render(
    <SessionProvider session={standInSession()}>
      <Avatar url={url} name="Клуб" icon={<i>знак</i>} />
    </SessionProvider>,
  );
  // Not shrunk to 240: a small still photo is its own copy.
  await expect.poll(sizeOfShown).toEqual([300, 300]);
  expect(container.querySelector('img')?.alt).toBe('Клуб');
  expect(container.querySelector('img')?.closest('[aria-hidden="true"]')).not.toBeNull(); // its name is read beside it
  expect(container.textContent).not.toContain('знак');
});
