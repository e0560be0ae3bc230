/*
 * Pins down what a message offers to whom, how its actions report failure, and how messages are
 * described in a few words. The offers are tested through the pure offerActions, while pinning,
 * voting, deleting and reacting run in a conversation over a stubbed session, whose notices are
 * then compared. The remaining tables check quotes, the pinned line and the kind of an attachment.
 */
import { describe, expect, test, vi } from 'vitest';
import { PLACEHOLDERS } from '../../../protocol/crypto/texts';
import type { Message, PollData } from '../../../protocol/records';
import { Failure, ServerRefusal, Unreachable } from '../../core/failure';
import { wide } from '../../core/session/layoutPolicy';
import type { Session } from '../../core/session/session';
import { attachmentKind } from '../attachmentKind';
import { compactChat, wideChat } from '../chatPolicy';
import { buildReplyRef, describePinnedMessage } from '../quote';
import { me, openConversation, write } from '../testing/testConversation';
import { type MessageActions, offerActions } from './messageActions';

const mine = { senderId: 'me' };
const sticker: Partial<Message> = { type: 'file', text: '', fileName: 'qel_sticker_1.webp', fileUrl: '/uploads/1' };
const voice: Partial<Message> = { type: 'voice', text: '', fileName: 'voice_note.webm', fileUrl: '/uploads/2' };
const photo: Partial<Message> = { type: 'file', text: '', fileName: 'a.jpg', fileUrl: '/uploads/3' };
/**
 * A message whose text is the placeholder counts as one that cannot be read.
 */
const locked: Partial<Message> = { text: PLACEHOLDERS.text };

describe('a message offers', () => {
  // Joins the names of the granted offers in the order in which offerActions returns them, so the
  // expected strings depend on that order. By default the user is no developer and the layout is
  // compact.
  const offered = (fields: Partial<Message>, user = me, policy = compactChat) =>
    Object.entries(offerActions(write('Привет', fields), user, { createdBy: 'boris' }, policy))
      .filter(([, isOffered]) => isOffered)
      .map(([name]) => name)
      .join(' ');
  const dev = { ...me, isDev: true };

  // The photo can be edited although its caption is empty, but for the same reason it lacks copy.
  // Stickers and voice notes are not editable. The wide layout withholds saving a voice note, and
  // an unreadable message leaves its author nothing but deletion.
  test.each([
    ['own text', offered(mine), 'edit forward copy delete'],
    ['the text of somebody else', offered({}), 'forward copy'],
    ['the same to a developer', offered({}, dev), 'forward copy delete'],
    ['own sticker', offered({ ...mine, ...sticker }), 'forward addSticker save delete'],
    ['own photo', offered({ ...mine, ...photo }), 'edit forward save delete'],
    ['own voice note', offered({ ...mine, ...voice }), 'forward save delete'],
    ['a voice note in the wide layout', offered(voice, me, wideChat), 'forward'],
    ['own text that cannot be read', offered({ ...mine, ...locked }), 'delete'],
  ])('%s', (_, names, expected) => {
    expect(names).toBe(expected);
  });

  test.each([
    { who: 'its author', fields: mine, canClose: true },
    { who: 'the room’s creator', createdBy: 'me', canClose: true },
    { who: 'a developer', user: dev, canClose: true },
    { who: 'another member', canClose: false },
    { who: 'its author, once it is closed', fields: mine, closed: true, canClose: false },
  ])('closing an open poll to $who: $canClose', ({ fields, createdBy = 'boris', user = me, closed, canClose }) => {
    const poll = write('', { ...fields, type: 'poll', pollData: { question: 'Едем?', closed } as PollData });
    expect(offerActions(poll, user, { createdBy }, compactChat).closePoll).toBe(canClose);
  });
});

test('one pin changes at a time, and a refusal is shown', async () => {
  const pinMessage = vi.fn<Session['pinMessage']>(() => Promise.reject(new Failure('Только для участников')));
  const { conversation, notices } = openConversation({ pinMessage });
  // Both calls start in the same tick: the first sets the busy flag before it awaits, so the
  // second returns without a request.
  await Promise.all([conversation.actions.togglePinMessage('1'), conversation.actions.togglePinMessage('2')]);
  expect(pinMessage.mock.calls).toEqual([['room', '1']]);
  expect(notices).toEqual(['Только для участников']);
  expect(conversation.actions.store.getState().isPinBusy).toBe(false);
});

// Each row holds the action, the notice for a refusal by the server and the notice for a lost
// connection.
test.each<[(actions: MessageActions) => Promise<void>, string, string]>([
  [
    (actions) => actions.togglePinMessage('1'),
    'Не удалось обновить закрепление',
    'Ошибка соединения при закреплении сообщения',
  ],
  [(actions) => actions.unpinPinnedMessage(), 'Не удалось открепить сообщение', 'Ошибка соединения при откреплении'],
  [
    (actions) => actions.deleteMessageForEveryone('1'),
    'Не удалось удалить сообщение',
    'Ошибка соединения при удалении сообщения',
  ],
  [
    (actions) => actions.submitPollVote('p', 'o', '1'),
    'Не удалось проголосовать в опросе',
    'Ошибка соединения при голосовании в опросе',
  ],
  [
    (actions) => actions.submitPollClose(write('1')),
    'Не удалось закрыть опрос',
    'Ошибка соединения при закрытии опроса',
  ],
])('the wide layout words a refusal and a lost connection differently: %#', async (act, refused, unreachable) => {
  // One mock serves all five methods, since a row calls just one of them. Its first call is
  // refused with a 500, its second finds no connection.
  const fail = vi
    .fn<() => Promise<never>>()
    .mockRejectedValueOnce(new ServerRefusal('Ошибка сервера (500)', 500, false))
    .mockRejectedValueOnce(new Unreachable('Нет связи'));
  const { conversation, notices } = openConversation(
    { pinMessage: fail, unpinMessage: fail, deleteMessage: fail, votePoll: fail, closePoll: fail },
    { policy: wide },
  );
  // One after the other, because the mock's answers come in order and a pin request made during
  // another would be dropped.
  await act(conversation.actions);
  await act(conversation.actions);
  expect(notices).toEqual([refused, unreachable]);
});

// After the fields come the quote with the kind first, the quote with the text first, and the
// pinned line. The captioned voice note tells them apart: its kind, then «Слушай», then its kind
// without the emoji. The pinned line also trims, so « Закат » becomes «Закат».
test.each([
  [{}, 'Привет', 'Привет', 'Привет'],
  [{ text: '' }, 'Вложение', 'Вложение', 'Сообщение'],
  [{ ...photo, text: ' Закат ' }, ' Закат ', ' Закат ', 'Закат'],
  [photo, 'a.jpg', 'a.jpg', 'a.jpg'],
  [sticker, '✨ Стикер', '✨ Стикер', 'Стикер'],
  [voice, '🎤 Голосовое сообщение', '🎤 Голосовое сообщение', 'Голосовое сообщение'],
  [{ ...voice, text: 'Слушай' }, '🎤 Голосовое сообщение', 'Слушай', 'Голосовое сообщение'],
  [{ type: 'poll' as const, text: '' }, '📊 Опрос', '📊 Опрос', 'Сообщение'],
])('%j is quoted in a few words', (fields, compactText, wideText, pinned) => {
  const message = write('Привет', fields);
  expect(buildReplyRef(message, 'kind first').text).toBe(compactText);
  expect(buildReplyRef(message, 'text first').text).toBe(wideText);
  expect(describePinnedMessage(message)).toBe(pinned);
});

// HEIC is recognised by its extension when the type says nothing, audio/mp4 wins over the
// extension mp4, and a sticker's name wins over its image type.
test.each([
  ['a.jpg', '', 'picture'],
  ['A.HEIC', 'application/octet-stream', 'picture'],
  ['a.mp4', 'audio/mp4', 'audio'],
  ['a.MKV', '', 'video'],
  ['qel_sticker_1.webp', 'image/webp', 'sticker'],
  ['a.pdf', 'application/pdf', 'document'],
])('%s of type "%s" is shown as %s', (fileName, fileMime, kind) => {
  expect(attachmentKind({ type: 'file', fileName, fileMime })).toBe(kind);
});

test.each([
  [true, ['Нельзя']],
  [false, []],
])('a failed reaction in the wide layout (connected: %s) says %j', async (connected, said) => {
  const toggleReaction = () => Promise.reject(new Failure('Нельзя'));
  const { conversation, session, notices } = openConversation({ toggleReaction }, { policy: wide });
  // Offline the reaction fails just the same, but no notice may appear.
  session.store.setState({ connected });
  await conversation.actions.toggleReactionOptimistic('m1', '👍');
  expect(notices).toEqual(said);
});
