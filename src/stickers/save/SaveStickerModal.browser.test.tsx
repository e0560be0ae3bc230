/*
 * Mounts the save dialog in a browser page against a session whose server answers each test
 * supplies, keyed by method and path. `showDialog` starts from an empty pack list and returns the
 * callback spies with `unmount`. The dialog tests press buttons by their visible names, then check
 * what is shown, requested and called back. The last test calls `downloadSeenSticker` without a
 * dialog.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { PIXEL, samplePack, sessionWithPacks } from '../testing/standInPacks';
import { SaveStickerModal } from './SaveStickerModal';
import { downloadSeenSticker } from './seenSticker';

const SOURCE = 'abcdef01';
/**
 * The exact match matters: "Добавить" is also the start of the button that adds the whole pack.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const answer = (body: object) => () => Response.json(body);

/**
 * `answers` is spread after the default, so a test's own `GET /packs` replaces the empty list.
 */
async function showDialog(answers: Parameters<typeof sessionWithPacks>[0], stickerUrl = PIXEL) {
  const calls = { onClose: vi.fn(), onSaved: vi.fn() };
  const { unmount } = await render(
    <SessionProvider session={sessionWithPacks({ 'GET /packs': answer({ packs: [] }), ...answers })}>
      <SaveStickerModal stickerUrl={stickerUrl} fileName={`qel_sticker_${SOURCE}__1.gif`} {...calls} />
    </SessionProvider>,
  );
  return { ...calls, unmount };
}

test.each([false, true])(
  'while a copy runs nothing closes the dialog, nor does a late end (gone: %s)',
  async (isGone) => {
    const own = samplePack('own', 1);
    // The promise below runs its executor at once, so this placeholder is replaced before the
    // dialog can ask for the upload.
    let finish = (_: Response) => {};
    const upload = new Promise<Response>((resolve) => {
      finish = resolve;
    });
    const { onClose, onSaved, unmount } = await showDialog({
      'GET /packs': answer({ packs: [samplePack('foreign', 1, { isOwned: false }), own] }),
      'POST /packs/own/stickers': () => upload,
    });
    // Just the owned pack gets a row, so one button bears this name.
    await button('Добавить').click();
    await expect.element(button('Закрыть')).toBeDisabled();
    await userEvent.keyboard('{Escape}');
    expect(onClose).not.toHaveBeenCalled();
    if (isGone) await unmount();
    finish(Response.json({ sticker: own.stickers[0] }));
    await expect.poll(() => onSaved.mock.calls).toEqual([['Пак own']]);
    // `onSaved` runs before `onClose`. Letting one timer pass gives a late `onClose` the chance to
    // be counted.
    await new Promise((resolve) => setTimeout(resolve));
    expect(onClose).toHaveBeenCalledTimes(isGone ? 0 : 1);
  },
);

test('a failed upload removes the new pack and keeps its name', async () => {
  const remove = vi.fn(answer({}));
  const { onClose } = await showDialog({
    'POST /packs': answer({ pack: samplePack('new', 0) }),
    'POST /packs/new/stickers': () => Response.json({ error: 'Файл слишком большой' }, { status: 413 }),
    'DELETE /packs/new': remove,
  });
  // Without own packs the field already holds the suggested name, so nothing needs to be typed.
  await button('Создать и добавить').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Файл слишком большой');
  await expect.element(page.getByRole('textbox')).toHaveValue('Избранные стикеры');
  expect(remove).toHaveBeenCalledOnce();
  expect(onClose).not.toHaveBeenCalled();
});

test('a sticker that cannot be read creates no pack', async () => {
  const create = vi.fn(answer({}));
  // Fetching this unknown blob URL fails, which must happen before the pack is created.
  await showDialog({ 'POST /packs': create }, `blob:${location.origin}/revoked`);
  await button('Создать и добавить').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не удалось прочитать файл стикера');
  expect(create).not.toHaveBeenCalled();
});

test('a pack that was removed is offered again', async () => {
  // The default file name contains `SOURCE`, which leads the dialog to this pack.
  const { onClose } = await showDialog({
    [`GET /packs/${SOURCE}`]: answer({ pack: samplePack(SOURCE, 9, { isOwned: false, isSubscribed: true }) }),
    [`DELETE /packs/${SOURCE}/subscribe`]: answer({}),
  });
  await button('Убрать пак').click();
  await expect.element(button('Добавить весь стикерпак')).toBeEnabled();
  expect(onClose).not.toHaveBeenCalled();
});

test('a file without a type takes it from its name', async () => {
  // The generic type says nothing about the format, so the extension decides, and it comes out in
  // lower case.
  const stickerUrl = URL.createObjectURL(new Blob(['film'], { type: 'application/octet-stream' }));
  const { name, type } = await downloadSeenSticker({ stickerUrl, fileName: 'qel_sticker_1.WEBM' });
  expect([name, type]).toEqual(['qel_sticker_1.webm', 'video/webm']);
});
