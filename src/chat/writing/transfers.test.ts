/*
 * Drives the transfers of one conversation from outside: the tests stage files or send stickers
 * and notes, then look at the requests that reached the upload function, the upload bar, the
 * notices and the draft. The upload function is replaced by one whose promises stay open until a
 * test settles them, so a test decides when an upload succeeds, fails or is cancelled. The sending
 * methods return nothing to wait for, which is why `settle` or `end` has to be awaited before
 * results are compared.
 */
import { describe, expect, test } from 'vitest';
import { createAbortError, Failure, Unreachable } from '../../core/failure';
import { compact, wide } from '../../core/session/layoutPolicy';
import type { UploadFile } from '../../core/session/messages/uploadFile';
import type { SendMediaRequest } from '../../core/session/session';
import { openConversation, write } from '../testing/testConversation';

/**
 * The content must not be empty, as a file of size 0 is refused when it is staged.
 */
const photo = (name: string) => new File(['jpg'], name, { type: 'image/jpeg' });
/**
 * The extension in `voice_note.ogg`, expected further below, is derived from this type.
 */
const note = new Blob(['звук'], { type: 'audio/ogg;codecs=opus' });

/** Uploads that end when the test says so. */
function startUploads(policy?: typeof wide) {
  // In the order in which uploads began; a second try of the same file adds another entry.
  const asked: SendMediaRequest[] = [];
  // Oldest first. A cancelled upload keeps its entry until `end` takes it out.
  const ends: { resolve: () => void; reject: (error: Error) => void }[] = [];
  const uploadFile: UploadFile = (_, request, { signal }) => {
    asked.push(request);
    return new Promise((resolve, reject) => {
      ends.push({ resolve: resolve as () => void, reject });
      // Without this a cancelled upload would stay pending and whoever awaits it would never go
      // on. Settling the same promise again through `end` has no effect.
      signal.addEventListener('abort', () => reject(createAbortError()));
    });
  };
  const opened = openConversation({ uploadFile }, { policy });
  // Settles the oldest upload not yet taken, as failed when there is an error and as delivered
  // otherwise, then lets the consequences run.
  const end = async (error?: Error) => {
    const next = ends.shift();
    if (error) next?.reject(error);
    else next?.resolve();
    await opened.settle();
  };
  // `names` is a function so that it reads `asked` at the time of the call, not when the test
  // starts.
  return { ...opened, asked, end, names: () => asked.map(({ fileName }) => fileName) };
}

describe('a sticker', () => {
  const prepare = async (): Promise<SendMediaRequest> => ({ type: 'file', file: note, fileName: 'qel_sticker_1.png' });

  test('answers the quoted message in the wide layout, and gives the reply back when it fails', async () => {
    const { conversation, listUploads, asked, end, notices, settle } = startUploads(wide);
    const { composer, transfers } = conversation;
    composer.setReply(write('Привет'));
    transfers.sendSticker(prepare);
    await settle();
    expect(listUploads()).toMatchObject([{ label: 'Стикер' }]);
    expect(asked[0]?.replyTo).toMatchObject({ text: 'Привет' });
    // The reply leaves the composer when the sending begins, while the upload is still open.
    expect(composer.store.getState().replyTo).toBeNull();
    // Not a `Failure`, so its message must not reach the user: the layout's own text is shown
    // instead. The message of a `Failure` is shown as it is, as the tests of staged files expect.
    await end(new TypeError('raw'));
    expect(notices).toEqual(['Не удалось отправить стикер']);
    expect(composer.store.getState().replyTo).toMatchObject({ text: 'Привет' });
  });

  test('is not sent when it was cancelled while its file was fetched', async () => {
    const { conversation, listUploads, asked, notices, settle } = startUploads(wide);
    const { transfers } = conversation;
    transfers.sendSticker(() => {
      // The bar already has its line while the file is being fetched, so the cancel falls between
      // fetching and uploading. The fetch still succeeds, yet nothing may be uploaded.
      listUploads()[0]?.cancel();
      return prepare();
    });
    await settle();
    // The wide layout shows no notice for a cancelled upload, unlike the layout used for staged
    // files below, which says "Загрузка отменена".
    expect([asked, notices, listUploads()]).toEqual([[], [], []]);
  });

  test.each([compact, wide])('waits for the network to fetch its file: $layout', async (policy) => {
    const { conversation, asked, notices, settle, clock } = startUploads(policy);
    let hasNetwork = false;
    conversation.transfers.sendSticker(() => (hasNetwork ? prepare() : Promise.reject(new Unreachable())));
    // Twenty rounds of 5 s: after 100 s without network the sticker must be neither given up nor
    // reported.
    for (let count = 0; count < 20; count += 1) {
      await settle();
      clock.pass(5000);
    }
    expect([asked, notices]).toEqual([[], []]);
    hasNetwork = true;
    await settle();
    // Far more than the steps above, so that a try which waits for its time comes due.
    clock.pass(5 * 60_000);
    await settle();
    // Exactly one, however often the fetch was tried before.
    expect(asked).toHaveLength(1);
  });

  test('goes without the bar and the reply in the compact layout', async () => {
    const { conversation, listUploads, asked, end, notices, settle } = startUploads();
    conversation.composer.setReply(write('Привет'));
    conversation.transfers.sendSticker(prepare);
    await settle();
    // Compared loosely because `sendSticker` adds a `replyTo` key to what `prepare` gave, here
    // with the value undefined.
    expect(asked).toEqual([expect.objectContaining(await prepare())]);
    expect(asked[0]?.replyTo).toBeUndefined();
    expect(listUploads()).toEqual([]);
    await end(new TypeError('raw'));
    expect(notices).toEqual(['Ошибка отправки стикера']);
  });
});

describe('staged files', () => {
  // Two sendings overlap here: the second starts before anything of the first was uploaded, and
  // the room is left before either ends.
  test('go one after the other, also when the chat was left and more were sent', async () => {
    const { conversation, listUploads, leave, end, names, notices, settle } = startUploads();
    const { composer, transfers } = conversation;
    transfers.stageAttachments([photo('1.jpg'), photo('2.jpg')]);
    composer.setText('Озеро');
    transfers.sendStagedAttachments();
    transfers.stageAttachments([photo('3.jpg')]);
    transfers.sendStagedAttachments();
    leave();
    await settle();
    expect(names()).toEqual(['1.jpg']);
    // Two lines for three files, since what is sent at once shares one line.
    expect(listUploads()).toHaveLength(2);
    // Each `end` delivers one file and thereby lets the next one begin.
    for (let count = 0; count < 3; count += 1) await end();
    expect(names()).toEqual(['1.jpg', '2.jpg', '3.jpg']);
    expect(listUploads()).toEqual([]);
    expect(notices).toEqual(['Отправлено файлов: 2', 'Файл отправлен']);
  });

  test('whose sender has left the chat name it, and give time to look up', async () => {
    const { conversation, leave, end, notices, lateFailures, settle } = startUploads();
    conversation.transfers.stageAttachments([photo('1.jpg')]);
    conversation.transfers.sendStagedAttachments();
    await settle();
    leave();
    await end(new Failure('Файл не принят'));
    // Once the room is left, the failure arrives among the late ones, with the room's name before
    // the reason.
    expect([notices, lateFailures]).toEqual([[], ['Не отправлено в «Поход». Файл не принят']]);
  });

  test('that could not be sent come back before those staged since', async () => {
    const { conversation, end, asked, notices, settle } = startUploads();
    const { transfers, composer } = conversation;
    composer.setReply(write('вопрос'));
    transfers.stageAttachments(['1.jpg', '2.jpg', '3.jpg'].map(photo));
    composer.setText('Озеро');
    transfers.sendStagedAttachments();
    await settle();
    transfers.stageAttachments([photo('4.jpg')]);
    expect(asked[0]).toMatchObject({ caption: 'Озеро', replyTo: { id: 'вопрос' } });

    // Only 1.jpg was being uploaded, but its failure ends the whole sending: 2.jpg and 3.jpg come
    // back without having been tried.
    await end(new Failure('Нет связи'));
    const { staged } = transfers.store.getState();
    expect(staged.map(({ file }) => file.name)).toEqual(['1.jpg', '2.jpg', '3.jpg', '4.jpg']);
    expect(composer.store.getState()).toMatchObject({ text: 'Озеро', replyTo: { id: 'вопрос' } });

    transfers.sendStagedAttachments();
    await settle();
    await end();
    // Entry 0 is the failed 1.jpg, entry 1 its second try and entry 2 is 2.jpg, which carries no
    // caption because it isn't the first file.
    expect(asked[2]?.caption).toBeUndefined();
    await end(new Failure('Нет связи'));
    expect(transfers.store.getState().staged.map(({ file }) => file.name)).toEqual(['2.jpg', '3.jpg', '4.jpg']);
    // The caption was delivered with 1.jpg, so the failure of 2.jpg must not bring it back.
    expect(composer.store.getState().text).toBe('');
    expect(notices).toEqual(['Нет связи', 'Нет связи']);
  });

  test('are dropped when their upload is cancelled, even before its turn', async () => {
    const { conversation, listUploads, notices, names, settle, end } = startUploads();
    const { transfers } = conversation;
    // Three separate sendings, so each file has its own line and can be cancelled by itself.
    for (const name of ['1.jpg', '2.jpg', '3.jpg']) {
      transfers.stageAttachments([photo(name)]);
      transfers.sendStagedAttachments();
    }
    await settle();
    const [first, second] = listUploads();
    second?.cancel();
    await settle();
    expect(listUploads()).toHaveLength(2);
    first?.cancel();
    await settle();
    // Needed twice: the first call takes the entry of 1.jpg, which the cancel has already
    // rejected, and the second one delivers 3.jpg. 2.jpg never began and has no entry.
    await end();
    await end();
    expect(names()).toEqual(['1.jpg', '3.jpg']);
    expect(notices).toEqual(['Загрузка отменена', 'Загрузка отменена', 'Файл отправлен']);
    expect(transfers.store.getState().staged).toEqual([]);
  });

  test('that are cancelled leave what was written in the field', async () => {
    const { conversation, listUploads, settle } = startUploads();
    const { transfers, composer } = conversation;
    composer.setReply(write('вопрос'));
    transfers.stageAttachments([photo('1.jpg')]);
    composer.setText('Озеро');
    transfers.sendStagedAttachments();
    await settle();
    composer.setText('ещё');
    listUploads()[0]?.cancel();
    await settle();
    // The returned caption goes before what was typed since, on a line of its own.
    expect(composer.store.getState()).toMatchObject({ text: 'Озеро\nещё', replyTo: { id: 'вопрос' } });
    expect(transfers.store.getState().staged).toEqual([]);
  });

  test('of several uploads come back in their order, and so do the captions', async () => {
    const { conversation, end, settle } = startUploads();
    const { composer, transfers } = conversation;
    for (const name of ['1.jpg', '2.jpg']) {
      transfers.stageAttachments([photo(name)]);
      composer.setText(name);
      transfers.sendStagedAttachments();
    }
    transfers.stageAttachments([photo('3.jpg')]);
    await settle();
    // The first failure lets the second sending begin, which then fails in turn. 2.jpg has to end
    // up behind 1.jpg, which came back earlier, but before 3.jpg, which was staged since.
    await end(new Failure('Нет связи'));
    await end(new Failure('Нет связи'));
    const { staged } = transfers.store.getState();
    expect(staged.map(({ file }) => file.name)).toEqual(['1.jpg', '2.jpg', '3.jpg']);
    expect(composer.store.getState().text).toBe('1.jpg\n2.jpg');
  });

  test('are refused when empty or too large, each by its name', () => {
    // One byte above 5 GiB. The own property hides the real size, so no such amount of memory is
    // needed.
    const huge = Object.defineProperty(photo('кино.mp4'), 'size', { value: 5 * 1024 ** 3 + 1 });
    const { conversation, notices } = startUploads();
    conversation.transfers.stageAttachments([
      new File([], 'пусто.txt'),
      huge,
      new File(['x'], '', { type: 'image/png' }),
    ]);
    expect(notices).toEqual(['Файл «пусто.txt» пустой (0 байт)', 'Файл «кино.mp4» превышает 5 ГБ']);
    const [pasted] = conversation.transfers.store.getState().staged;
    // A file without a name is accepted and gets a made-up one, whose extension fits its type.
    expect(pasted?.file.name).toMatch(/^pasted_\d+_\w{4}\.png$/);
  });
});

// Both outcomes bring the recording back, because it can't be chosen again as a file can. They
// differ only in the notice.
test.each([
  ['could not be sent', new Error('socket'), ['Не удалось отправить запись']],
  ['was cancelled', createAbortError(), []],
])('a note that %s waits to be sent again', async (_, error, said) => {
  const { conversation, asked, end, notices, settle } = startUploads(wide);
  const { transfers, composer } = conversation;
  composer.setReply(write('вопрос'));
  transfers.sendRecordedNote(note, 3.5, 'voice');
  await settle();
  await end(error);
  expect(notices).toEqual(said);
  const [unsent] = transfers.store.getState().unsentNotes;
  // An id that no note has makes `retryNote` do nothing, so a note that failed to come back would
  // show as a missing second request.
  transfers.retryNote(unsent?.id ?? '');
  await settle();
  // The note leaves the list as soon as it is tried again, not when it is delivered.
  expect(transfers.store.getState().unsentNotes).toEqual([]);
  expect(asked[1]).toMatchObject({
    file: note,
    fileName: 'voice_note.ogg',
    type: 'voice',
    duration: 3.5,
    replyTo: { id: 'вопрос' },
  });
});

// Covers one file that is being uploaded and one that is merely staged: the abort of the first
// must not be announced as a cancelled upload.
test('signing out ends everything silently and leaves nothing behind', async () => {
  const { conversation, endSession, notices, settle } = startUploads();
  conversation.transfers.stageAttachments([photo('1.jpg')]);
  conversation.transfers.sendStagedAttachments();
  conversation.transfers.stageAttachments([photo('2.jpg')]);
  await settle();
  endSession();
  await settle();
  expect(notices).toEqual([]);
  expect(conversation.transfers.store.getState().staged).toEqual([]);
});
