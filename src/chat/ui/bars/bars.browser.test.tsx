/*
 * Runs the search and upload bars in a real browser, on top of a test conversation. The search
 * test drives the bar by keyboard and reads its counter. The upload test replaces the download and
 * the upload with promises it controls, so that each stage of a forward stands still long enough
 * to be checked.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Room } from '../../../../protocol/records';
import { wide } from '../../../core/session/layoutPolicy';
import type { UploadFile } from '../../../core/session/messages/uploadFile';
import type { Session } from '../../../core/session/session';
import { SessionProvider } from '../../../widgets/session/SessionProvider';
import { openConversation, write } from '../../testing/testConversation';
import { SearchBar } from './SearchBar';
import { UploadBar } from './UploadBar';

test('Enter and Shift+Enter step through the matches, and an emptied field keeps the focus', async () => {
  const { conversation, show } = openConversation({}, { policy: wide });
  show(['озеро 1', 'озеро 2', 'озеро 3'].map((text) => write(text)));
  // Only the label matters here; the clear button is found by a name that isn't among these texts.
  const texts = { placeholder: '', label: 'Поиск', previousTitle: '', nextTitle: '' };
  await render(<SearchBar search={conversation.search} texts={texts} stepsOnEnter />);

  await page.getByRole('textbox').fill('озеро');
  // Shift is held over both presses, after which the counter must read 1/3. The plain Enter that
  // follows moves it on by one, to 2/3.
  await userEvent.keyboard('{Shift>}{Enter}{Enter}{/Shift}');
  await expect.element(page.getByRole('status')).toHaveTextContent('1/3');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('status')).toHaveTextContent('2/3');

  await page.getByRole('button', { name: 'Очистить поиск' }).click();
  await expect.element(page.getByRole('textbox')).toHaveFocus();
});

test('a forwarded file shows while it is fetched, then with its chat, and can be cancelled', async () => {
  const blob = new Blob(['голос']);
  // Replaced as soon as `openFile` is called. Until the test calls it, the download stays pending
  // and the bar shows its first stage.
  let finishDownload = () => {};
  const openFile: Session['openFile'] = () =>
    new Promise((resolve) => {
      finishDownload = () => resolve({ url: 'blob:1', blob, release: () => undefined });
    });
  // Reports once and never settles, so the upload stays at 40 percent and can end only by being
  // cancelled.
  const uploadFile: UploadFile = (_, __, { report }) =>
    new Promise(() => report({ percent: 40, loadedBytes: 4, totalBytes: 10, phase: 'uploading' }));
  const { session, conversation, notices } = openConversation({ openFile, uploadFile }, { policy: wide });
  await render(
    <SessionProvider session={session}>
      <UploadBar prefix="Загрузка: " renderProgress={({ percent }) => `(${percent}%)`} cancelText="Отмена" />
    </SessionProvider>,
  );
  const upload = page.getByRole('listitem');

  const note = write('1', { type: 'voice', fileUrl: '/uploads/1' });
  // Two targets, hence the [1/2] in the label further down. The cast lets bare ids stand for whole
  // rooms.
  const result = conversation.forward(note, [{ id: 'a' }, { id: 'b' }] as Room[]);
  // No upload has reported yet while the file is being fetched, so the percent is 0.
  await expect.element(upload).toHaveTextContent('Загрузка: Подготовка медиа...(0%)');
  finishDownload();
  await expect.element(upload).toHaveTextContent('Загрузка: [1/2] медиа(40%)');

  await page.getByRole('button', { name: 'Отмена' }).click();
  // A cancelled forward resolves instead of rejecting. Neither room counts as reached, but none is
  // listed as missed and there is no failure text.
  expect(await result).toEqual({ reached: 0, missed: [], failure: '' });
  await expect.element(upload).not.toBeInTheDocument();
  // The user cancelled on purpose, so no notice may appear.
  expect(notices).toEqual([]);
});
