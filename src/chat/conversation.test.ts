/*
 * Drives whole conversations through `openConversation`, with the session's file operations
 * replaced, and checks what becomes of files, voice notes and the photo viewer. The cases act
 * through `attachments`, `notes` or `photos`, then read their stores, the notices or the saved
 * files. `settle` is awaited where pending work has to finish first, so a load can end before or
 * after the visit does.
 */
import { describe, expect, test, vi } from 'vitest';
import type { Message } from '../../protocol/records';
import type { FileLease } from '../core/session/files';
import { compact, wide } from '../core/session/layoutPolicy';
import type { Session } from '../core/session/session';
import { me, openConversation, write } from './testing/testConversation';

const MB = 1024 ** 2;
/**
 * The file name serves as the message id too, so files in one list need different names.
 */
const file = (fileName: string, fileSize: number) =>
  write(fileName, { type: 'file', fileName, fileUrl: `/uploads/${fileName}`, fileSize });
const film = file('поход.mp4', 5000 * MB);
const photo = file('озеро.jpg', MB);
const firstNote = write('first', { type: 'voice' });
/**
 * The cases below count on this content: one picture, and a second voice note that comes after the
 * first.
 */
const messages = [film, photo, firstNote, write('second', { type: 'voice' })];
/**
 * Releasing it does nothing, so the cases can share it and release it any number of times.
 */
const lease: FileLease = { url: 'blob:file', release: () => undefined };

/**
 * Nothing is cached by default, so a file has to come through `openFile`. `operations` is spread
 * last and wins over the defaults: a case that passes its own `openFile` gets no calls on the
 * returned mock.
 */
function openWithFiles(operations: Partial<Session> = {}) {
  const openFile = vi.fn<Session['openFile']>(async () => lease);
  const opened = openConversation({
    openFile,
    openCachedFile: () => null,
    loadMessages: async () => ({ messages, hasMore: false }),
    ...operations,
  });
  opened.show(messages);
  return { ...opened, openFile };
}

describe('what ends with the visit', () => {
  test.each(['has arrived', 'is still loading'])('a tapped file that %s', async (moment) => {
    let arrive = () => {};
    // The load stays open until `arrive` is called. Calling it again changes nothing, because a
    // promise settles once, and so both cases can share the steps below.
    const openFile = () => new Promise<FileLease>((resolve) => (arrive = () => resolve(lease)));
    const { conversation, leave, settle } = openWithFiles({ openFile });
    void conversation.attachments.loadAttachmentOnTap(film);
    if (moment === 'has arrived') arrive();
    await settle();
    // In the first case the film is already in `wanted`, and leaving empties the set. In the
    // second the file comes after leaving, and `fetchFile` adds it only while its room is still
    // the open one.
    leave();
    await settle();
    arrive();
    await settle();
    expect(conversation.attachments.store.getState().wanted).toEqual(new Set());
  });

  test.each(['chat', 'details'])('the pending voice note and the photo viewer of the %s', async (place) => {
    const { conversation, leave, settle } = openWithFiles();
    const { notes, photos } = place === 'chat' ? conversation : conversation.media;
    // For the details this line already opens them: `media.open()` returns the function that
    // closes them again.
    const close = place === 'chat' ? leave : conversation.media.open();
    const shown = () => [notes.store.getState().nextId, photos.store.getState().items.length];
    await settle();
    // No player is registered for the second note, so it becomes pending instead of starting at
    // once.
    notes.playNextVoiceNote(firstNote, false);
    photos.show(photo);
    expect(shown()).toEqual(['second', 1]);
    close();
    await settle();
    expect(shown()).toEqual([null, 0]);
  });
});

describe('a large file', () => {
  test('that was dropped from the cache waits for another tap', async () => {
    const { conversation, openFile, settle } = openWithFiles();
    const { attachments } = conversation;
    await attachments.loadAttachmentOnTap(film);
    // The film is in `wanted`, yet `openCachedFile` gives null. `open` then removes the id and
    // returns without queueing a load, so the one call of `openFile` is the tap's.
    attachments.open(film, () => undefined);
    await settle();
    expect(openFile).toHaveBeenCalledOnce();
    expect(attachments.store.getState().wanted).toEqual(new Set());
  });

  test.each([film, file('план.pdf', 6 * MB)])('is saved once when asked for while it loads: $id', async (message) => {
    const { conversation, openFile, notices } = openWithFiles();
    const { attachments } = conversation;
    // Both calls run up to their first wait before the file arrives. The second therefore finds
    // the first in `pending`, turns on its `saves` and returns, and one load leads to one save.
    await Promise.all([attachments.loadAttachmentOnTap(message), attachments.downloadAttachment(message, 'menu')]);
    expect(notices).toEqual(['Скачивание файла...', `Сохранено: ${message.fileName}`]);
    expect(openFile).toHaveBeenCalledOnce();
  });

  // Under `wide` a tap on a video in its message only shows it. `detailsSaveVideo` adds the save
  // when the tap came from the details.
  test.each([
    ['details', 1],
    ['message', 0],
  ] as const)('a video loaded from its %s in the wide layout is saved %i times', async (origin, times) => {
    const operations = { openFile: async () => lease, openCachedFile: () => null };
    const { conversation, savedFiles } = openConversation(operations, { policy: wide });
    await conversation.attachments.loadAttachmentOnTap(film, origin);
    expect(savedFiles).toHaveLength(times);
  });

  // A cached file enters `wanted` directly in `downloadAttachment`, an uncached one when
  // `fetchFile` has it. Both ways follow `saveAlsoShows`.
  test.each([
    { layout: 'wide', policy: wide, cached: null, isShown: true },
    { layout: 'wide', policy: wide, cached: lease, isShown: true },
    { layout: 'compact', policy: compact, cached: null, isShown: false },
  ])('that is saved in the $layout layout shows in its message: $isShown', async ({ policy, cached, isShown }) => {
    const operations = { openFile: async () => lease, openCachedFile: () => cached };
    const { attachments } = openConversation(operations, { policy }).conversation;
    await attachments.downloadAttachment(film, 'menu');
    expect(attachments.store.getState().wanted.has(film.id)).toBe(isShown);
  });

  test('is among the viewer’s photos only once it is loaded', () => {
    const [loaded, offered] = [file('loaded.jpg', 26 * MB), file('offered.jpg', 26 * MB)];
    const { conversation, show } = openWithFiles({
      openCachedFile: ({ id }: Message) => (id === loaded.id ? lease : null),
    });
    // The first 26 MB photo has no cached copy and is left out, so the tapped photo moves from
    // place 2 to index 1.
    show([offered, loaded, photo]);
    conversation.photos.show(photo);
    const { items, index } = conversation.photos.store.getState();
    expect([index, ...items.map(({ fileName }) => fileName)]).toEqual([1, 'loaded.jpg', 'озеро.jpg']);
  });

  test.each([
    ['message', false, 'Ошибка загрузки файла'],
    ['menu', false, 'Ошибка сохранения'],
    ['details', false, 'Не удалось загрузить файл'],
    ['details', true, 'Ошибка расшифровки файла'],
  ] as const)('that fails without a reason, from the %s (developer: %s): "%s"', async (origin, isDev, text) => {
    const { conversation, notices } = openConversation(
      { openCachedFile: () => null, openFile: () => Promise.reject(new TypeError('fetch failed')) },
      { user: { ...me, isDev } },
    );
    // Nothing is cached, so loading is what fails and `fileNotLoaded` picks the text. A notice
    // about saving may come before it, hence the look at the last one.
    await conversation.attachments.downloadAttachment(film, origin);
    expect(notices.at(-1)).toBe(text);
  });
});

test.each([
  ['image/png', 'menu', /^photo_\d+\.png$/, wide],
  ['video/mp4', 'menu', /^file_\d+$/, wide],
  ['application/pdf', 'message', /^qel_file_\d+$/, wide],
  ['application/pdf', 'message', /^qel_\d+\.bin$/, compact],
] as const)('a nameless %s is saved from its %s as %s', async (fileMime, origin, name, policy) => {
  const { conversation, savedFiles } = openConversation({ openCachedFile: () => lease }, { policy });
  // Without a file name, `nameForSaving` makes one from the kind, the origin and the clock's time,
  // which the patterns accept as any digits.
  await conversation.attachments.downloadAttachment({ ...file('', MB), fileMime }, origin);
  expect(savedFiles).toEqual([expect.stringMatching(name)]);
});
