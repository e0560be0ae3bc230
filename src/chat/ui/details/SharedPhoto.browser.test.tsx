/*
 * Checks two states of a photo tile other than the picture itself: a file that arrived but cannot
 * be shown, and one that waits for a tap. Both go through the visible button to a spied method of
 * the attachments, so no real transfer takes place.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { SessionProvider } from '../../../widgets/session/SessionProvider';
import { openConversation, write } from '../../testing/testConversation';
import type { MediaWording } from './SharedItem';
import { SharedPhoto } from './SharedPhoto';

test('a photo that the browser cannot show says so, and can still be saved', async () => {
  const photo = write('1', { type: 'file', fileName: 'a.heic', fileUrl: '/uploads/1', fileSize: 2048 });
  // Hands over a url at once, so the tile reaches its `ready` phase. The data is no picture, which
  // makes the image report an error.
  const openCachedFile = () => ({ url: 'data:image/heic;base64,AAAA', release: () => undefined });
  const { session, conversation } = openConversation({ openCachedFile });
  const save = vi.spyOn(conversation.attachments, 'downloadAttachment').mockResolvedValue();
  const wording = { photoLabel: () => 'Открыть фото', formatSize: String } as Partial<MediaWording> as MediaWording;
  await render(
    <SessionProvider session={session}>
      <SharedPhoto message={photo} conversation={conversation} wording={wording} />
    </SessionProvider>,
  );
  await expect.element(page.getByText('Не открывается')).toBeVisible();
  await page.getByRole('button', { name: 'Скачать фото a.heic' }).click();
  // The message is the only argument here, while loading also passes `'details'`.
  expect(save).toHaveBeenCalledWith(photo);
});

test('a photo too large to load by itself has a button, where others are said to be loading', async () => {
  const photo = write('1', { type: 'file', fileName: 'a.png', fileUrl: '/uploads/1', fileSize: 30 * 1024 * 1024 });
  const { session, conversation } = openConversation();
  const load = vi.spyOn(conversation.attachments, 'loadAttachmentOnTap').mockResolvedValue();
  // `photoLabel` can be left out, as it is read only once the photo is ready. The placeholder has
  // to be there, since the test shows that the button wins over it.
  const wording = { placeholder: 'Загрузка медиа...', formatSize: String } as Partial<MediaWording> as MediaWording;
  await render(
    <SessionProvider session={session}>
      <SharedPhoto message={photo} conversation={conversation} wording={wording} />
    </SessionProvider>,
  );
  await page.getByRole('button', { name: 'Загрузить фото a.png' }).click();
  expect(load).toHaveBeenCalledWith(photo, 'details');
});
