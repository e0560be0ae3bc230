/*
 * Checks a session's chat from outside: which policy it serves, how uploads from several rooms
 * share one list, and when open editors and dialogs count as unsent work.
 */
import { expect, it } from 'vitest';
import { wide } from '../core/session/layoutPolicy';
import { wideChat } from './chatPolicy';
import { openConversation, write } from './testing/testConversation';

it('follows the wide rules also under a changed copy of the wide policy', () => {
  // `getPolicy` looks the chat policy up by `layout`, which the spread keeps, so even a new policy
  // object yields the identical `wideChat`.
  const { chat } = openConversation({}, { policy: { ...wide, sendsNullFields: true } });
  expect(chat.getPolicy()).toBe(wideChat);
});

it('lists the uploads of all rooms, and cancels only the chosen one', async () => {
  // This upload never resolves, so both files stay listed until one is cancelled.
  const { chat, settle, listUploads } = openConversation(
    { uploadFile: () => new Promise(() => undefined) },
    { policy: wide },
  );
  for (const roomId of ['room', 'other']) {
    const { transfers } = chat.conversation(roomId);
    transfers.stageAttachments([new File(['x'], `${roomId}.txt`)]);
    transfers.sendStagedAttachments();
  }
  await settle();
  expect(listUploads().map(({ label }) => label)).toEqual(['room.txt', 'other.txt']);

  listUploads()[0]?.cancel();
  await settle();
  expect(listUploads().map(({ label }) => label)).toEqual(['other.txt']);
});

it('an edit and a dialog are work only once something was done in them', () => {
  const { chat, conversation } = openConversation();
  const { composer, dialogs } = conversation;
  dialogs.openPoll();
  dialogs.openRecorder('voice');
  composer.startEdit(write('Привет'));
  expect(chat.hasUnsentWork()).toBe(false);
  // Trimmed texts are compared: "Привет" against itself is no work, "Привет!" is, and an added
  // trailing space alone wouldn't be.
  composer.setText('Привет!');
  expect(chat.hasUnsentWork()).toBe(true);
  composer.cancelEdit();
  expect(chat.hasUnsentWork()).toBe(false);
  // With the edit cancelled, only the recorder can turn the result true; if it were null, `?.`
  // would skip this and the last check would fail.
  dialogs.store.getState().recorder?.state.setState({ phase: 'recording' });
  expect(chat.hasUnsentWork()).toBe(true);
});
