import type { Message } from '../../../protocol/records';
import type { Session } from '../../core/session/session';
import { sampleVoice } from './sampleVoice';
import { standInSession } from './standInSession';

/** Voice messages with sound, and a session that opens them: for developers' pages and tests. */
export function sampleNotes(notes: Partial<Message>[], operations: Partial<Session> = {}, roomId = 'room') {
  const messages = notes.map((note, index) => {
    const { duration = 1 } = note;
    return {
      id: `note-${index + 1}`,
      roomId,
      type: 'voice',
      senderId: 'marina',
      senderDisplayName: 'Марина Ветрова',
      fileUrl: `/uploads/${index + 1}`,
      fileName: 'voice_note.wav',
      fileMime: 'audio/wav',
      isListened: false,
      duration,
      ...note,
    } as Message;
  });
  // A note of duration 0 still gets eight seconds of sound, which serves for notes of unknown
  // length. Pitches go 160, 200, 240, so notes differ by ear.
  const urls = messages.map(({ duration }, index) => URL.createObjectURL(sampleVoice(duration || 8, 160 + 40 * index)));
  const urlOf = (message: Message) => urls[messages.findIndex(({ id }) => id === message.id)] ?? '';

  const session = standInSession(
    {},
    {
      registerAbility: () => () => undefined,
      markMessageListened: () => undefined,
      openFile: async (message) => ({ url: urlOf(message), release: () => undefined }),
      ...operations,
    },
  );
  return { messages, session, urlOf };
}
