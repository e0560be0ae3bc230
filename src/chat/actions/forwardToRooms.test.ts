/*
 * Forwards messages from a test conversation and checks what each chat receives, what the result
 * reports and what is announced. The session's openFile, uploadFile and sendText are mocks, so a
 * test decides which step succeeds, fails or hangs. A refusal is reported with the rooms it
 * concerns, whereas a cancel ends the work without a failure and keeps the copies already sent.
 */
import { expect, test, vi } from 'vitest';
import { normalizeMessage } from '../../../protocol/message';
import type { OwnUser, PollData, Room } from '../../../protocol/records';
import { Failure, MissingKey, Unreachable } from '../../core/failure';
import { compact, wide } from '../../core/session/layoutPolicy';
import type { UploadFile } from '../../core/session/messages/uploadFile';
import type { Session } from '../../core/session/session';
import type { SessionState } from '../../core/session/sessionState';
import { openConversation } from '../testing/testConversation';

const rooms = ['a', 'b', 'c'].map((id) => ({ id, name: id.toUpperCase() }) as Room);
/**
 * The photo reached this chat from Лев through marina. Its copies are expected to name marina, who
 * sent this message, and not the earlier source.
 */
const photo = normalizeMessage({
  type: 'file',
  fileUrl: '/uploads/1',
  fileName: 'озеро.jpg',
  text: 'Рассвет',
  senderUsername: 'marina',
  forwardedFrom: 'Лев',
});

function startSession(state: Partial<SessionState> = {}, policy = compact) {
  const release = vi.fn();
  const openFile = vi.fn(async () => ({ url: 'blob:1', blob: new Blob(['jpg']), release }));
  // Uploads succeed at once unless a test says otherwise.
  const uploadFile = vi.fn<(...request: Parameters<UploadFile>) => Promise<void>>(async () => undefined);
  const sendText = vi.fn<Session['sendText']>(async () => undefined);
  const opened = openConversation({ openFile, uploadFile, sendText }, { policy });
  opened.session.store.setState(state);
  /** Somebody cancels in the upload bar while the second chat gets its copy. */
  const cancelAtSecond = () =>
    uploadFile.mockResolvedValueOnce().mockImplementationOnce(async () => opened.listUploads()[0]?.cancel());
  const { forward } = opened.conversation;
  return { ...opened, forward, openFile, release, uploadFile, sendText, cancelAtSecond };
}

test('a file is opened once, and a room that refuses it is named while the others get theirs', async () => {
  const { forward, openFile, release, uploadFile } = startSession();
  uploadFile.mockImplementation(async (roomId) => {
    // The words of a Failure are meant for people and appear unchanged in the result, after the
    // name of the room.
    if (roomId === 'b') throw new Failure('Нет ключа');
  });

  const result = await forward(photo, rooms);

  // B fails in the middle, and C still gets its copy: two reached, one missed.
  expect(result).toEqual({ reached: 2, missed: [rooms[1]], failure: 'Не удалось переслать в «B». Нет ключа' });
  expect(openFile).toHaveBeenCalledOnce();
  expect(release).toHaveBeenCalledOnce();
  expect(uploadFile).toHaveBeenLastCalledWith(
    'c',
    expect.objectContaining({ type: 'file', fileName: 'озеро.jpg', caption: 'Рассвет', forwardedFrom: 'marina' }),
    expect.anything(),
  );
});

test('cancelling ends it silently', async () => {
  const { forward, uploadFile, cancelAtSecond } = startSession();
  // Has to come before forward, because it queues the outcomes of the first two uploads.
  cancelAtSecond();
  // The second upload cancels and then resolves, but is not counted. The third never starts, which
  // leaves two uploads and one chat reached.
  expect(await forward(photo, rooms)).toEqual({ reached: 1, missed: [], failure: '' });
  expect(uploadFile).toHaveBeenCalledTimes(2);
});

test.each([
  ['every chat', false, 'Переслано в 3 чата(ов)'],
  ['the chat that got its copy before it was cancelled', true, 'Переслано в «A»'],
])('announces %s', async (_, isCancelled, notice) => {
  const { forward, notices, cancelAtSecond } = startSession();
  if (isCancelled) cancelAtSecond();
  await forward(photo, rooms);
  // The notice takes only as many names as were reached. After the cancel that is one of three, so
  // it names «A» alone.
  expect(notices).toEqual([notice]);
});

test('without a network its dialog closes, and says nothing until the copies are sent', async () => {
  const { forward, openFile, uploadFile, notices, clock, settle } = startSession();
  // Only the first attempt to open the file fails. That puts the upload into its waiting phase,
  // and a later attempt succeeds.
  openFile.mockRejectedValueOnce(new Unreachable());
  let send = () => {};
  // Holds the first copy back until send() is called, so that the time between the retry and the
  // success can be looked at.
  uploadFile.mockReturnValueOnce(new Promise((resolve) => (send = resolve)));
  // This result arrives while nothing has been sent yet. It is empty rather than a failure, so the
  // dialog has nothing to complain about.
  expect(await forward(photo, rooms)).toMatchObject({ missed: [], failure: '' });
  clock.pass(1000);
  await settle();
  // After the retry one upload is under way, and the notice must still wait for it.
  expect([uploadFile.mock.calls.length, notices]).toEqual([1, []]);
  send();
  // The other two copies go out only after the first, so the notice takes a moment.
  await expect.poll(() => notices).toEqual(['Переслано в 3 чата(ов)']);
});

test('a file on its way to others outlives the chat that it comes from, but not the session', async () => {
  const { forward, uploadFile, loseRoom, endSession, listUploads, chat } = startSession();
  // An upload that never finishes keeps the forward under way for the whole test.
  uploadFile.mockReturnValue(new Promise(() => undefined));
  void forward(photo, rooms);
  await expect.poll(() => uploadFile).toHaveBeenCalledOnce();
  const signal = uploadFile.mock.calls[0]?.[2].signal;
  loseRoom();
  // Losing the room neither aborts the upload nor removes its entry from the list.
  expect([signal?.aborted, listUploads().length]).toEqual([false, 1]);
  // Closing the page asks.
  expect(chat.hasUnsentWork()).toBe(true);
  endSession();
  expect(signal?.aborted).toBe(true);
});

test('what still waits is not announced', async () => {
  const { conversation, session, notices } = openConversation({ sendText: async () => undefined });
  // sendText resolves here although a message is still counted as unsent. Its promise alone is
  // therefore no reason to announce a success, for a forwarded text or for a new poll.
  session.store.setState({ unsentCount: 1 });
  await conversation.forward(normalizeMessage({ type: 'text', text: 'Привет' }), rooms);
  await conversation.actions.createPoll({ question: 'Едем?', options: [] } as unknown as PollData);
  expect(notices).toEqual([]);
});

test('the file stays leased until its last copy is sent: the cache removes free ones from the disk', async () => {
  const { forward, release, uploadFile } = startSession();
  const releasedBefore: number[] = [];
  // Each upload notes how often the file was released before it. Three zeros mean that even the
  // last copy began with the lease intact.
  uploadFile.mockImplementation(async () => void releasedBefore.push(release.mock.calls.length));
  await forward(photo, rooms);
  expect(releasedBefore).toEqual([0, 0, 0]);
});

test('cancelling does not wait for the file to download', async () => {
  const { forward, openFile, release, uploadFile, listUploads } = startSession();
  let finishDownload = () => {};
  // The download stays open until finishDownload is called, well after the cancel.
  openFile.mockReturnValue(
    new Promise((resolve) => {
      finishDownload = () => resolve({ url: 'blob:1', blob: new Blob(['jpg']), release });
    }),
  );
  const forwarding = forward(photo, rooms);
  await expect.poll(() => openFile).toHaveBeenCalledOnce();
  listUploads()[0]?.cancel();
  // The result comes while the download still hangs, so cancelling did not wait for it.
  expect(await forwarding).toEqual({ reached: 0, missed: [], failure: '' });

  // The file arrives when nobody needs it any more. Its lease must be given back all the same, and
  // nothing may be uploaded.
  finishDownload();
  await expect.poll(() => release).toHaveBeenCalledOnce();
  expect(uploadFile).not.toHaveBeenCalled();
});

test('a poll is asked anew: open, without votes, under an id of its own', async () => {
  const { forward, sendText } = startSession();
  // The old poll has a vote and is closed, so a copy that carried anything over would show it.
  const options = [{ id: 'x', text: 'Да', votes: ['me'], votesCount: 1, votedByMe: true }];
  const pollData = { id: 'old', question: 'Едем?', options, isMultiple: true, totalVotes: 1, closed: true };
  await forward(normalizeMessage({ type: 'poll', pollData }), rooms.slice(0, 1));

  const [roomId, text, sent] = sendText.mock.calls[0] ?? [];
  // The message has no sender, so its origin falls back to a general word. The text repeats the
  // question beside the poll itself.
  expect([roomId, text, sent?.type, sent?.forwardedFrom]).toEqual(['a', '📊 Едем?', 'poll', 'Пользователь']);
  expect(sent?.pollData).toMatchObject({
    question: 'Едем?',
    isMultiple: true,
    totalVotes: 0,
    closed: false,
  });
  // An option keeps its id and its text, while the count and the own vote are dropped. Only the
  // poll as a whole gets a new id.
  expect(sent?.pollData?.options).toEqual([{ id: 'x', text: 'Да', votes: [] }]);
  expect(sent?.pollData?.id).not.toBe('old');
});

test('a poll never goes into a direct chat', async () => {
  const direct = { id: 'dm', name: 'Лев', type: 'dm' } as Room;
  // The direct chat is also put into the session's list of rooms, with the type that forbids
  // polls.
  const { forward, sendText } = startSession({ rooms: [direct] });
  const poll = normalizeMessage({ type: 'poll', pollData: { question: 'Едем?', options: [] } });
  const { failure } = await forward(poll, [direct]);
  expect(failure).toContain('Опросы нельзя отправлять в личные сообщения');
  // The refusal must come before anything is sent, not after.
  expect(sendText).not.toHaveBeenCalled();
});

test.each([
  { step: 'openFile', isDev: false, text: 'Не удалось загрузить вложение для пересылки', policy: compact },
  { step: 'openFile', isDev: true, text: 'Не удалось расшифровать вложение для пересылки', policy: compact },
  { step: 'uploadFile', isDev: false, text: 'Ошибка пересылки', policy: compact },
  { step: 'openFile', isDev: false, text: 'Не удалось загрузить медиа', policy: wide },
  { step: 'uploadFile', isDev: false, text: 'Не удалось переслать сообщение', policy: wide },
] as const)('a raw error of $step reads "$text"', async ({ step, isDev, text, policy }) => {
  const started = startSession({ user: { isDev } as OwnUser }, policy);
  // The step's name is also the name of its mock. A TypeError carries no words for people, so the
  // text has to come from the policy, and for compact it also depends on isDev when opening fails.
  started[step].mockRejectedValue(new TypeError('fetch failed'));
  // Looks for a part only, because the failure names the rooms as well.
  expect((await started.forward(photo, rooms)).failure).toContain(text);
});

test.each([
  { step: 'openFile', isDev: true, text: 'Не найден ключ исходного чата для расшифровки медиа' },
  { step: 'openFile', isDev: false, text: 'Не удалось загрузить медиа' },
  { step: 'uploadFile', isDev: true, text: 'Не найден ключ шифрования (E2EE) для выбранного чата' },
  { step: 'uploadFile', isDev: false, text: 'Чат ещё инициализируется' },
] as const)('a key missing in $step reads "$text"', async ({ step, isDev, text }) => {
  const started = startSession({ user: { isDev } as OwnUser }, wide);
  // The error brings its own words. They are shown only if the upload fails for somebody who isn't
  // isDev; the other three rows replace them.
  started[step].mockRejectedValue(new MissingKey('Чат ещё инициализируется'));
  expect((await started.forward(photo, rooms)).failure).toContain(text);
});

test('a file that is gone arrives as its name', async () => {
  const { forward, sendText } = startSession();
  // With neither a file to open nor a caption, the name is all that is left, and it goes out as
  // plain text.
  await forward({ ...photo, fileUrl: '', text: '' }, rooms.slice(0, 1));
  expect(sendText).toHaveBeenCalledWith('a', 'озеро.jpg', expect.anything());
});
