import { expect, test, vi } from 'vitest';
import { normalizeMessage } from '../../../protocol/message';
import type { OwnUser, PollData, Room } from '../../../protocol/records';
import { createAbortError, Failure, MissingKey, Unreachable } from '../../core/failure';
import type { Session } from '../../core/session/session';
import type { SessionState } from '../../core/session/sessionState';
import { standInSession } from '../../widgets/testing/standInSession';
import { compactChat, wideChat } from '../chatPolicy';
import { openConversation } from '../testing/testConversation';
import { forwardToRooms } from './forwardToRooms';

const rooms = ['a', 'b', 'c'].map((id) => ({ id, name: id.toUpperCase() }) as Room);
const photo = normalizeMessage({
  type: 'file',
  fileUrl: '/uploads/1',
  fileName: 'озеро.jpg',
  text: 'Рассвет',
  senderUsername: 'marina',
  forwardedFrom: 'Лев',
});

function startSession(connected: boolean, state: Partial<SessionState> = {}, policy = compactChat) {
  const release = vi.fn();
  const openFile = vi.fn(async () => ({ url: 'blob:1', blob: new Blob(['jpg']), release }));
  const sendMedia = vi.fn<Session['sendMedia']>(async () => undefined);
  const sendText = vi.fn<Session['sendText']>(async () => undefined);
  const session = standInSession({ connected, ...state }, { openFile, sendMedia, sendText });
  return { context: { session, getPolicy: () => policy }, openFile, release, sendMedia, sendText };
}

test('a file is opened once, and a room that refuses it is named while the others get theirs', async () => {
  const { context, openFile, release, sendMedia } = startSession(true);
  sendMedia.mockImplementation(async (roomId) => {
    if (roomId === 'b') throw new Failure('Нет ключа');
  });

  const result = await forwardToRooms(context, photo, rooms);

  expect(result).toEqual({ reached: 2, missed: [rooms[1]], failure: 'Не удалось переслать в «B». Нет ключа' });
  expect(openFile).toHaveBeenCalledOnce();
  expect(release).toHaveBeenCalledOnce();
  expect(sendMedia).toHaveBeenLastCalledWith(
    'c',
    expect.objectContaining({ type: 'file', fileName: 'озеро.jpg', caption: 'Рассвет', forwardedFrom: 'marina' }),
  );
});

test('cancelling ends it silently', async () => {
  const { context, sendMedia } = startSession(true);
  sendMedia.mockResolvedValueOnce().mockRejectedValueOnce(createAbortError());
  expect(await forwardToRooms(context, photo, rooms)).toEqual({ reached: 1, missed: [], failure: '' });
  expect(sendMedia).toHaveBeenCalledTimes(2);
});

test.each([
  ['every chat', undefined, 'Переслано в 3 чата(ов)'],
  ['the chat that got its copy before it was cancelled', createAbortError(), 'Переслано в «A»'],
])('announces %s', async (_, cancelled, notice) => {
  const { openFile, sendMedia } = startSession(true);
  if (cancelled) sendMedia.mockResolvedValueOnce().mockRejectedValueOnce(cancelled);
  const { conversation, notices } = openConversation({ openFile, sendMedia });
  await conversation.forward(photo, rooms);
  expect(notices).toEqual([notice]);
});

test('without a network its dialog closes, and says nothing until the copies are sent', async () => {
  const { openFile, sendMedia } = startSession(true);
  openFile.mockRejectedValueOnce(new Unreachable());
  let send = () => {};
  sendMedia.mockReturnValueOnce(new Promise((resolve) => (send = resolve)));
  const { conversation, notices, clock, settle } = openConversation({ openFile, sendMedia });
  expect(await conversation.forward(photo, rooms)).toMatchObject({ missed: [], failure: '' });
  clock.pass(1000);
  await settle();
  expect([sendMedia.mock.calls.length, notices]).toEqual([1, []]);
  send();
  await expect.poll(() => notices).toEqual(['Переслано в 3 чата(ов)']);
});

test('a file on its way to others outlives the chat that it comes from, but not the session', async () => {
  const { openFile, sendMedia } = startSession(true);
  sendMedia.mockReturnValue(new Promise(() => undefined));
  const { conversation, loseRoom, endSession, chat } = openConversation({ openFile, sendMedia });
  void conversation.forward(photo, rooms);
  await expect.poll(() => sendMedia).toHaveBeenCalledOnce();
  const signal = sendMedia.mock.calls[0]?.[1].signal;
  loseRoom();
  expect([signal?.aborted, chat.uploads.store.getState().length]).toEqual([false, 1]);
  endSession();
  expect(signal?.aborted).toBe(true);
});

test('what still waits is not announced', async () => {
  const { conversation, session, notices } = openConversation({ sendText: async () => undefined });
  session.store.setState({ unsentCount: 1 });
  await conversation.forward(normalizeMessage({ type: 'text', text: 'Привет' }), rooms);
  await conversation.actions.createPoll({ question: 'Едем?', options: [] } as unknown as PollData);
  expect(notices).toEqual([]);
});

test('the file stays leased until its last copy is sent: the cache removes free ones from the disk', async () => {
  const { context, release, sendMedia } = startSession(true);
  const releasedBefore: number[] = [];
  sendMedia.mockImplementation(async () => void releasedBefore.push(release.mock.calls.length));
  await forwardToRooms(context, photo, rooms);
  expect(releasedBefore).toEqual([0, 0, 0]);
});

test('cancelling does not wait for the file to download', async () => {
  const { context, openFile, release, sendMedia } = startSession(true);
  let finishDownload = () => {};
  openFile.mockReturnValue(
    new Promise((resolve) => {
      finishDownload = () => resolve({ url: 'blob:1', blob: new Blob(['jpg']), release });
    }),
  );
  const controller = new AbortController();
  const forwarding = forwardToRooms(context, photo, rooms, { signal: controller.signal });
  controller.abort();
  expect(await forwarding).toEqual({ reached: 0, missed: [], failure: '' });

  finishDownload();
  await expect.poll(() => release).toHaveBeenCalledOnce();
  expect(sendMedia).not.toHaveBeenCalled();
});

test('a poll is asked anew: open, without votes, under an id of its own', async () => {
  const { context, sendText } = startSession(true);
  const options = [{ id: 'x', text: 'Да', votes: ['me'], votesCount: 1, votedByMe: true }];
  const pollData = { id: 'old', question: 'Едем?', options, isMultiple: true, totalVotes: 1, closed: true };
  await forwardToRooms(context, normalizeMessage({ type: 'poll', pollData }), rooms.slice(0, 1));

  const [roomId, text, sent] = sendText.mock.calls[0] ?? [];
  expect([roomId, text, sent?.type, sent?.forwardedFrom]).toEqual(['a', '📊 Едем?', 'poll', 'Пользователь']);
  expect(sent?.pollData).toMatchObject({
    question: 'Едем?',
    isMultiple: true,
    totalVotes: 0,
    closed: false,
  });
  expect(sent?.pollData?.options).toEqual([{ id: 'x', text: 'Да', votes: [] }]);
  expect(sent?.pollData?.id).not.toBe('old');
});

test('a poll never goes into a direct chat', async () => {
  const direct = { id: 'dm', name: 'Лев', type: 'dm' } as Room;
  const { context, sendText } = startSession(true, { rooms: [direct] });
  const poll = normalizeMessage({ type: 'poll', pollData: { question: 'Едем?', options: [] } });
  const { failure } = await forwardToRooms(context, poll, [direct]);
  expect(failure).toContain('Опросы нельзя отправлять в личные сообщения');
  expect(sendText).not.toHaveBeenCalled();
});

test.each([
  { step: 'openFile', isDev: false, text: 'Не удалось загрузить вложение для пересылки', policy: compactChat },
  { step: 'openFile', isDev: true, text: 'Не удалось расшифровать вложение для пересылки', policy: compactChat },
  { step: 'sendMedia', isDev: false, text: 'Ошибка пересылки', policy: compactChat },
  { step: 'openFile', isDev: false, text: 'Не удалось загрузить медиа', policy: wideChat },
  { step: 'sendMedia', isDev: false, text: 'Не удалось переслать сообщение', policy: wideChat },
] as const)('a raw error of $step reads "$text"', async ({ step, isDev, text, policy }) => {
  const started = startSession(true, { user: { isDev } as OwnUser }, policy);
  started[step].mockRejectedValue(new TypeError('fetch failed'));
  expect((await forwardToRooms(started.context, photo, rooms)).failure).toContain(text);
});

test.each([
  { step: 'openFile', isDev: true, text: 'Не найден ключ исходного чата для расшифровки медиа' },
  { step: 'openFile', isDev: false, text: 'Не удалось загрузить медиа' },
  { step: 'sendMedia', isDev: true, text: 'Не найден ключ шифрования (E2EE) для выбранного чата' },
  { step: 'sendMedia', isDev: false, text: 'Чат ещё инициализируется' },
] as const)('a key missing in $step reads "$text"', async ({ step, isDev, text }) => {
  const started = startSession(true, { user: { isDev } as OwnUser }, wideChat);
  started[step].mockRejectedValue(new MissingKey('Чат ещё инициализируется'));
  expect((await forwardToRooms(started.context, photo, rooms)).failure).toContain(text);
});

test('a file that is gone arrives as its name', async () => {
  const { context, sendText } = startSession(true);
  await forwardToRooms(context, { ...photo, fileUrl: '', text: '' }, rooms.slice(0, 1));
  expect(sendText).toHaveBeenCalledWith('a', 'озеро.jpg', expect.anything());
});
