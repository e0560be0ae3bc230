/*
 * Renders message bodies in a real browser and checks what each kind of file shows in the compact
 * and wide layouts. One helper opens a conversation with fake file operations and renders the body
 * together with its time line. The tests then wait for an element that marks the settled state and
 * look at the text, the frame sizes or the notices. Tiny data URLs stand for files, good and
 * undecodable ones alike.
 */
import { describe, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { PLACEHOLDERS } from '../../../../protocol/crypto/texts';
import type { Message } from '../../../../protocol/records';
import { compact, wide } from '../../../core/session/layoutPolicy';
import type { Session } from '../../../core/session/session';
import { FileUnavailable } from '../../../core/transfer/download';
import { SessionProvider } from '../../../widgets/session/SessionProvider';
import { sampleCircle } from '../../../widgets/testing/sampleCircle';
import { openConversation, write } from '../../testing/testConversation';
import { MessageBody, needsMetaLine } from './MessageBody';
import { MessageMetaLine } from './MessageMeta';

const MB = 1024 ** 2;
/**
 * Needs no network. Several tests swap the width and height by replacing this exact attribute
 * text, so a change here must be made there too.
 */
const PICTURE = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"/>';
/**
 * 1300 bytes tell the layouts apart: divided by 1000 they read 1.3, divided by 1024 they read
 * 1.27.
 */
const file = (fileName: string, fields: Partial<Message> = {}) =>
  write('1', { type: 'file', text: '', fileUrl: '/uploads/1', fileName, fileSize: 1300, ...fields });
const cached = (url: string) => ({ openCachedFile: () => ({ url, release: () => undefined }) });

async function showBody(policy: typeof wide, message: Message, operations: Partial<Session> = {}, query = '') {
  // By default nothing is cached, so a test that passes only openFile does reach it. The spread
  // comes later and lets a test override this.
  const opened = openConversation({ openCachedFile: () => null, ...operations }, { policy });
  // The time line is added under the same condition that needsMetaLine gives, so a time drawn
  // twice, or not at all, shows up in the count.
  const { container } = await render(
    <SessionProvider session={opened.session}>
      <MessageBody message={message} isOwn conversation={opened.conversation} query={query} onDelete={vi.fn()} />
      {needsMetaLine(message, opened.chat.getPolicy().messages) && <MessageMetaLine message={message} isOwn />}
    </SessionProvider>,
  );
  return { ...opened, container };
}

describe.each([
  { layout: 'compact', policy: compact, size: '1.3 КБ', marks: [], locked: 'Не удалось загрузить файл' },
  { layout: 'wide', policy: wide, size: '1.27 КБ', marks: ['План', '.pd'], locked: '🔒 Зашифрованный файл' },
])('in the $layout layout', ({ policy, size, marks, locked }) => {
  // Each row ends with the cached URL and the selector that tells when the body has settled. The
  // HEIC bytes cannot be decoded, so that picture ends as a card.
  test.each([
    ['a picture', file('a.png'), PICTURE, 'img'],
    ['a picture with a caption', file('a.png', { text: 'Закат' }), PICTURE, 'img'],
    ['a picture that waits for a tap', file('a.png', { fileSize: 30 * MB }), PICTURE, 'button[aria-busy]'],
    ['a picture of an unknown format', file('a.heic'), 'data:image/heic;base64,AAAA', 'button[aria-busy]'],
    ['a document', file('a.pdf'), 'blob:a', 'button[aria-busy]'],
  ])('%s has its time exactly once', async (_, message, url, selector) => {
    const { container } = await showBody(policy, message, cached(url));
    // Counting has to wait for this element, otherwise it could see the state before a picture
    // turns into its card.
    await expect.poll(() => container.querySelector(selector)).not.toBeNull();
    expect(container.querySelectorAll('time')).toHaveLength(1);
  });

  test('a document has the layout’s size and search marks', async () => {
    const { container } = await showBody(policy, file('План.pdf'), cached('blob:a'), 'план.pd');
    await expect.element(page.getByText(`${size} • Скачать`)).toBeVisible();
    // The query runs across the dot, and the wide layout marks the name and the start of the
    // extension as two pieces. The compact one marks nothing.
    expect([...container.querySelectorAll('mark')].map((mark) => mark.textContent)).toEqual(marks);
  });

  test('a file without its key says so', async () => {
    await showBody(policy, file(PLACEHOLDERS.fileName), { openFile: () => Promise.reject(new Error('no key')) });
    await expect.element(page.getByText(locked)).toBeVisible();
    // Only the wide layout has a text for locked files, and that view has no retry button.
    expect(page.getByRole('button', { name: 'Повторить' }).elements()).toHaveLength(policy === wide ? 0 : 1);
  });
});

// The box is 400 wide and 280 high. 1500 × 2000 shrinks by 280 / 2000 = 0.14 to 210 × 280, and
// 1600 × 800 by 400 / 1600 = 0.25 to 400 × 200. The small one fits and is not enlarged.
test.each([
  ['upright', 1500, 2000, [210, 280]],
  ['square', 1000, 1000, [280, 280]],
  ['wide', 1600, 800, [400, 200]],
  ['small', 150, 130, [150, 130]],
])('a photo that is %s keeps its shape', async (_, width, height, size) => {
  const url = PICTURE.replace('width="300" height="200"', `width="${width}" height="${height}"`);
  const { container } = await showBody(wide, file('a.png'), cached(url));
  Object.assign(container.style, { width: '400px' });
  container.style.setProperty('--qel-media-max-height', '280px');
  const frame = () => container.querySelector('[data-media-frame]')?.getBoundingClientRect();
  // Polled because the box gets its limits only after the render, and the picture's size is known
  // only once it loads.
  await expect.poll(() => [frame()?.width, frame()?.height]).toEqual(size);
});

test('a photo seen before has its shape while it loads', async () => {
  const photo = file('a.png');
  // The promise never settles, so the photo stays in its loading phase for the whole test.
  const { session, conversation } = await showBody(wide, photo, { openFile: () => new Promise(() => undefined) });
  // Stored after the first render and read by the second, which shares the conversation.
  conversation.attachments.sizes.set(photo, { width: 150, height: 200 });
  const { container } = await render(
    <SessionProvider session={session}>
      <MessageBody message={photo} isOwn conversation={conversation} query="" onDelete={vi.fn()} />
    </SessionProvider>,
  );
  container.style.setProperty('--qel-media-max-height', '280px');
  const frame = container.querySelector('[data-media-frame]')?.getBoundingClientRect();
  // Checked without polling: the remembered shape has to be there from the first render, not after
  // a jump.
  expect([frame?.width, frame?.height]).toEqual([150, 200]);
});

test('a picture that the server cannot reach says the server’s reason', async () => {
  const openFile = () => Promise.reject(new FileUnavailable('Хранилище не отвечает'));
  await showBody(wide, file('a.png'), { openFile });
  await expect.element(page.getByRole('alert')).toHaveTextContent('Хранилище не отвечает');
  await expect.element(page.getByRole('button', { name: 'Повторить' })).toBeVisible();
});

test('a sound that cannot play says so, and can still be saved', async () => {
  // These bytes are no valid sound, so the audio element fires its error event. The line with the
  // download button stays below the message.
  await showBody(compact, file('a.mp3'), cached('data:audio/mpeg;base64,AAAA'));
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не удалось воспроизвести');
  await expect.element(page.getByRole('button', { name: 'Скачать аудио' })).toBeVisible();
});

test('a small file with a huge picture is not drawn, and waits for a tap', async () => {
  // The message still declares 1300 bytes, so a limit on file size would let it through. Only the
  // 256 million pixels can stop it.
  const huge = PICTURE.replace('width="300" height="200"', 'width="16000" height="16000"');
  const { container } = await showBody(wide, file('a.png'), cached(huge));
  await expect.element(page.getByRole('button', { name: 'Открыть большое фото' })).toBeVisible();
  expect(container.querySelector('img')).toBeNull();
});

test('a small file with a huge film unpacks no frame before a tap', async () => {
  // The sample film is small, so its width is faked on the prototype. The height stays real, and
  // from 10 pixels up the product exceeds the limit of 9,437,184.
  const width = vi.spyOn(HTMLVideoElement.prototype, 'videoWidth', 'get').mockReturnValue(1_000_000);
  const { container } = await showBody(wide, file('a.webm'), cached(URL.createObjectURL(await sampleCircle())));
  const tap = page.getByRole('button', { name: 'Показать большое видео' });
  await expect.element(tap).toBeVisible();
  // The element itself must be gone, not just hidden.
  expect(container.querySelector('video')).toBeNull();
  await tap.click();
  await expect.poll(() => container.querySelector('video')?.readyState).toBeGreaterThan(0);
  // The width is still faked here, so the button stays away only because a wanted film is not
  // measured against the limit again.
  await expect.element(tap).not.toBeInTheDocument();
  width.mockRestore();
});

test('the wide layout loads or saves a large video, and says which of the two failed', async () => {
  const openFile = () => Promise.reject(new TypeError('fetch failed'));
  const { notices } = await showBody(wide, file('a.mp4', { fileSize: 30 * MB }), { openFile });
  // A pattern, because the button's name also holds the file name. This tap loads the video for
  // playing, and the next one saves it to disk.
  await page.getByRole('button', { name: /30 МБ • Загрузить видео/ }).click();
  await page.getByRole('button', { name: 'Скачать видео на диск' }).click();
  // Each action has its own notice, and the order follows the two taps.
  await expect.poll(() => notices).toEqual(['Не удалось загрузить медиа', 'Не удалось загрузить файл']);
});
