/*
 * Drives the media lists of a conversation over a stubbed session. Pages come from loadMessages,
 * and live changes are made by calling the listener that open() registers, which the tests capture
 * in happen. The cases cover sorting by kind, changes while the lists are open, recovery from a
 * failed load, the wide layout, which uses the messages already loaded, and the step from one
 * voice note to the next. The result of a load can be checked only after settle().
 */
import { expect, test, vi } from 'vitest';
import type { Message } from '../../../protocol/records';
import { Failure } from '../../core/failure';
import { wide } from '../../core/session/layoutPolicy';
import type { MessageChange, Session } from '../../core/session/session';
import { onMediaEvent } from '../../widgets/messages/voice/mediaEvents';
import { openConversation, write } from '../testing/testConversation';

const file = (id: string, fileName: string, createdAt: number) =>
  write(id, { type: 'file', fileName, fileUrl: `/uploads/${id}`, createdAt });
/**
 * One message for each case of the sorting. The sticker and the plain text must turn up in no
 * list.
 */
const shared = [
  file('photo', 'озеро.jpg', 1),
  file('film', 'поход.mp4', 2),
  file('song', 'песня.mp3', 3),
  file('sticker', 'qel_sticker_1.webp', 4),
  write('voice', { type: 'voice', createdAt: 5 }),
  write('text', { createdAt: 6 }),
];
const idsOf = (messages: readonly Message[]) => messages.map(({ id }) => id);

test('lists what was shared, by kind, and follows what happens meanwhile', async () => {
  // Does nothing until open() subscribes and puts the real listener here.
  let happen = (_: MessageChange) => {};
  const { conversation, settle } = openConversation({
    loadMessages: async () => ({ messages: shared, hasMore: true }),
    onMessageChange: (listener) => {
      happen = listener;
      return () => undefined;
    },
  });
  const { media } = conversation;
  const lists = () => {
    const { photos, videos, notes, files } = media.store.getState();
    return [photos, videos, notes, files].map(idsOf);
  };
  media.open();
  await settle();
  expect(lists()).toEqual([['photo'], ['film'], ['voice'], ['song']]);

  happen({ kind: 'message:new', counted: false, message: file('new', 'лес.png', 7) });
  // A picture like the one above, kept out by its roomId.
  happen({ kind: 'message:new', counted: false, message: { ...file('other', 'лес.png', 7), roomId: 'elsewhere' } });
  happen({ kind: 'message:deleted', messageId: 'film', roomId: 'room' });
  expect(lists()).toEqual([['photo', 'new'], [], ['voice'], ['song']]);
});

test('an edited caption leaves the reactions alone', async () => {
  const reactions = [{ emoji: '👍', count: 1, userIds: ['anna'] }];
  let happen = (_: MessageChange) => {};
  const { conversation, settle } = openConversation({
    loadMessages: async () => ({ messages: [{ ...file('photo', 'озеро.jpg', 1), reactions }], hasMore: false }),
    onMessageChange: (listener) => {
      happen = listener;
      return () => undefined;
    },
  });
  conversation.media.open();
  await settle();
  // The record of an edited message need not repeat its reactions.
  happen({ kind: 'message:updated', message: { ...file('photo', 'озеро.jpg', 1), text: 'Утро' } });
  expect(conversation.media.store.getState().photos).toMatchObject([{ text: 'Утро', reactions }]);
});

test('a failure is no empty list, and the next connection tries again', async () => {
  const loadMessages = vi.fn<Session['loadMessages']>().mockRejectedValueOnce(new Failure('Нет связи'));
  loadMessages.mockResolvedValue({ messages: shared, hasMore: false });
  let happen = (_: MessageChange) => {};
  const { conversation, session, settle } = openConversation({
    loadMessages,
    onMessageChange: (listener) => {
      happen = listener;
      return () => undefined;
    },
  });
  const { store, open } = conversation.media;
  const close = open();
  await settle();
  // With no page loaded, this message must not turn the failure into a list of one.
  happen({ kind: 'message:new', counted: false, message: write('live', { createdAt: 7 }) });
  expect(store.getState().phase).toBe('failed');
  // Going from offline to online is what starts the second load.
  session.store.setState({ connected: false });
  session.store.setState({ connected: true });
  // Comes while the page is on its way and is not part of it, so it appears in the end only if it
  // is replayed on the answer.
  happen({ kind: 'message:new', counted: false, message: file('newer than the page', 'лес.png', 8) });
  expect(store.getState().phase).toBe('loading');
  await settle();
  expect([store.getState().phase, ...idsOf(store.getState().photos)]).toEqual([
    'ready',
    'photo',
    'newer than the page',
  ]);
  close();
  session.store.setState({ connected: false });
  session.store.setState({ connected: true });
  // The two calls are the failed load and the retry. A third would mean that close() left the
  // reconnect subscription running.
  expect(loadMessages).toHaveBeenCalledTimes(2);
});

test('the wide layout lists the loaded messages', () => {
  const { conversation, show } = openConversation({}, { policy: wide });
  conversation.media.open();
  show(shared);
  expect(idsOf(conversation.media.store.getState().photos)).toEqual(['photo']);
});

test('the next voice note plays, or waits for its player', () => {
  const { conversation, show } = openConversation();
  const { notes } = conversation;
  // The ids are 0, 1 and 2, so the round note lies between the two voice notes and must be
  // skipped.
  const [first, round, second] = (['voice', 'video_note', 'voice'] as const).map((type, index) =>
    write(`${index}`, { type, createdAt: index + 1 }),
  );
  if (!first || !round || !second) throw new Error('no notes');
  show([first, round, second]);
  const onAutoplay = vi.fn();
  onMediaEvent('qel:voice-autoplay', onAutoplay);
  // With a player registered, the next note is announced by an event at once; without one, its id
  // waits in nextId.
  const leave = notes.registerPlayer(second.id);
  notes.playNextVoiceNote(first, true);
  expect(onAutoplay).toHaveBeenCalledWith({ messageId: second.id, playbackContext: 'chat:room', wasEarpiece: true });
  expect(notes.store.getState().nextId).toBeNull();
  leave();
  notes.playNextVoiceNote(first, false);
  expect(notes.store.getState().nextId).toBe(second.id);
  notes.cancelPending();
  // Nothing follows the last note, so neither an event nor a waiting id may appear.
  notes.playNextVoiceNote(second, false);
  expect(onAutoplay).toHaveBeenCalledOnce();
  expect(notes.store.getState().nextId).toBeNull();
});
