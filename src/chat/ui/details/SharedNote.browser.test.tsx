/*
 * Checks that a video note which waits for a tap gets its load button even though the wording has
 * a placeholder, and that a click passes the message on to the attachments.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { SessionProvider } from '../../../widgets/session/SessionProvider';
import { openConversation, write } from '../../testing/testConversation';
import type { MediaWording } from './SharedItem';
import { SharedNote } from './SharedNote';

test('a note too large to load by itself has a button, where others are said to be loading', async () => {
  const note = write('1', { type: 'video_note', fileUrl: '/uploads/1', fileSize: 70 * 1024 * 1024 });
  const { session, conversation } = openConversation();
  // Resolves without loading anything, so the test needs no file and looks only at the call.
  const load = vi.spyOn(conversation.attachments, 'loadAttachmentOnTap').mockResolvedValue();
  // Holds just the texts that `SharedNote` reads before the file is ready.
  const wording = { placeholder: 'Загрузка медиа...', noteTitle: () => 'Анна', formatTime: () => '12:00' };
  await render(
    <SessionProvider session={session}>
      <SharedNote
        message={note}
        conversation={conversation}
        wording={wording as Partial<MediaWording> as MediaWording}
      />
    </SessionProvider>,
  );
  await page.getByRole('button', { name: 'Загрузить видеокружочек' }).click();
  expect(load).toHaveBeenCalledWith(note, 'details');
});
