import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { createStore } from 'zustand/vanilla';
import type { Message } from '../../../protocol/records';
import { type Operations, openConversation, write } from '../../chat/testing/testConversation';
import { Failure } from '../../core/failure';
import type { Session } from '../../core/session/session';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { type Frame, FrameProvider } from '../frame';
import { atStart } from '../navigation';
import { Composer } from './Composer';
import { MessageList } from './MessageList';
import { MessageMenu } from './MessageMenu';
import { RoomScreenContext } from './roomScreen';

/**
 * Holds only the navigation store; the cast hides that the rest of the frame is absent.
 */
const frame = { navigation: createStore(() => atStart) } as Partial<Frame> as Frame;

/**
 * With `menuFor` null no message is chosen for the menu. Closing the menu does nothing here, so a
 * test that sees it vanish knows that the cause lies elsewhere. The messages are put in before
 * rendering, and later lists go through the returned `show`.
 */
async function showChat(
  messages: Message[],
  operations: Operations = {},
  menuFor: string | null = null,
  openMenu: (messageId: string) => void = () => undefined,
) {
  const opened = openConversation(operations);
  const { session, conversation } = opened;
  opened.show(messages);
  await render(
    <SessionProvider session={session}>
      <FrameProvider frame={frame}>
        <RoomScreenContext value={{ isDirect: true, openMenu }}>
          <MessageList conversation={conversation} />
        </RoomScreenContext>
        <Composer conversation={conversation} isDirect />
        <MessageMenu messageId={menuFor} conversation={conversation} onClose={() => undefined} />
      </FrameProvider>
    </SessionProvider>,
  );
  return opened;
}

test('a picture that the browser cannot show can still be saved', async () => {
  const release = vi.fn();
  const photo = write('1', { type: 'file', fileUrl: '/uploads/1', fileName: 'озеро.heic', fileSize: 2048, text: '' });
  const { notices } = await showChat([photo], {
    // The file counts as cached, but its data is no picture that the browser can draw, so the row
    // has to offer saving instead.
    openCachedFile: () => ({ url: 'data:image/heic;base64,AAAA', release }),
  });
  await page
    .getByRole('log')
    .getByRole('button', { name: /озеро\.heic.*2 КБ • Скачать/ })
    .click();
  await expect.poll(() => notices).toEqual(['Сохранено: озеро.heic']);
});

test('a failed first page stays a failure when a live message arrives', async () => {
  const reloadOpenRoom = vi.fn(async () => undefined);
  const { session, show } = await showChat([write('Привет')], { reloadOpenRoom });
  // Sets the failed phase while the message stays in the list, which is the mixture under test.
  // The guard passes on an `open` that is null.
  session.store.setState(({ open }) => ({ open: open && { ...open, phase: 'failed' } }));
  const failure = page.getByText('Не удалось загрузить сообщения');
  await expect.element(failure).toBeVisible();
  await expect.element(page.getByText('Привет')).toBeVisible();
  await page.getByRole('button', { name: 'Повторить' }).click();
  expect(reloadOpenRoom).toHaveBeenCalledOnce();
  // The stubbed reload does nothing, so it is this new page, not the click, that takes the failure
  // away.
  show([write('Раньше'), write('Привет')]);
  await expect.element(failure).not.toBeInTheDocument();
});

test.each(['песня.mp3', 'план.pdf'])('%s tells how far it has loaded', async (fileName) => {
  await showChat([write('1', { type: 'file', fileUrl: '/uploads/1', fileName, fileSize: 2048, text: '' })], {
    openCachedFile: () => null,
    // The promise never settles, which holds the download at 40 percent for as long as the
    // assertion needs. With no cached copy from `openCachedFile`, the file has to be fetched this
    // way.
    openFile: (_, options) => new Promise(() => options?.onProgress?.(40)),
  });
  await expect.element(page.getByText('Загрузка медиа... 40%')).toBeVisible();
});

test('a recording that could not be sent waits for another try', async () => {
  // Fails until its implementation is swapped below, so the same mock counts both the first try
  // and the repeated one.
  const uploadFile = vi.fn(async (): Promise<void> => {
    throw new Failure('Нет подключения к серверу');
  });
  const { conversation } = await showChat([], { uploadFile });
  // The length is given in seconds: 65 are shown as 01:05.
  conversation.transfers.sendRecordedNote(new Blob(['голос'], { type: 'audio/webm' }), 65, 'voice');
  await expect.element(page.getByText('Не отправлено • 01:05')).toBeVisible();
  uploadFile.mockImplementation(async () => undefined);
  await page.getByRole('button', { name: 'Повторить' }).click();
  await expect.element(page.getByText('Не отправлено')).not.toBeInTheDocument();
  expect(uploadFile).toHaveBeenCalledTimes(2);
});

test('the menu of a message goes with it', async () => {
  const { show } = await showChat([write('1'), write('2')], {}, '1');
  const menu = page.getByRole('dialog', { name: 'Действия с сообщением' });
  await expect.element(menu).toBeVisible();
  // The menu is still asked to show message 1 and its `onClose` is empty, so only the message's
  // absence from the list can close it.
  show([write('2')]);
  await expect.element(menu).not.toBeInTheDocument();
});

test('the keyboard goes from message to message and opens the menu', async () => {
  const openMenu = vi.fn();
  await showChat([write('1'), write('2'), write('3')], {}, null, openMenu);
  // The keys go to whatever has the focus, so the list must have it before the first arrow.
  (page.getByRole('log').element() as HTMLElement).focus();
  // From the list itself the first arrow up reaches the newest message, 3, and the second reaches
  // 2.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{Enter}');
  expect(openMenu).toHaveBeenLastCalledWith('2');
  // The first arrow down returns to 3. The second finds nothing below and stays there.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}');
  expect(openMenu).toHaveBeenLastCalledWith('3');
});

test('emojis stand in the keyboard’s place until a field needs it', async () => {
  const { conversation } = await showChat([]);
  const field = page.getByRole('textbox');
  await page.getByRole('button', { name: 'Смайлики и стикеры' }).click();
  await page.getByRole('button', { name: '😎' }).click();
  await expect.element(field).toHaveValue('😎');
  // This value tells the browser not to raise its on-screen keyboard while the field has the
  // focus, which leaves the room to the emojis. Once the field is tapped the attribute has to go,
  // or no keyboard would come.
  await expect.element(field).toHaveAttribute('inputmode', 'none');
  await field.click();
  await expect.element(page.getByRole('button', { name: '😎' })).not.toBeInTheDocument();
  await expect.element(field).not.toHaveAttribute('inputmode');
  await expect.element(field).toHaveFocus();

  await page.getByRole('button', { name: 'Смайлики и стикеры' }).click();
  await expect.element(page.getByRole('button', { name: '😎' })).toBeVisible();
  // Search needs the keyboard as well, so opening it puts the emojis away without a tap on the
  // composer's field.
  conversation.search.open();
  await expect.element(page.getByRole('button', { name: '😎' })).not.toBeInTheDocument();
});

test('whoever cancels an answer goes on writing', async () => {
  const { conversation } = await showChat([]);
  conversation.composer.setReply(write('Едем?'));
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  // The click would leave the focus on a button that disappears with the reply; the last line
  // checks that the field has it instead.
  await page.getByRole('button', { name: 'Отменить ответ' }).click();
  await expect.element(page.getByText('Едем?')).not.toBeInTheDocument();
  await expect.element(page.getByRole('textbox')).toHaveFocus();
});

test('a double tap on the arrow sends, and does not open the recorder that takes its place', async () => {
  const sendText = vi.fn<Session['sendText']>(async () => undefined);
  const { conversation } = await showChat([], { sendText });
  await page.getByRole('textbox').fill('Привет');
  // The first click sends and empties the field, which puts the recording button under the second
  // click. That one must not start anything.
  await page.getByRole('button', { name: 'Отправить сообщение' }).dblClick();
  expect(sendText).toHaveBeenCalledOnce();
  expect(conversation.dialogs.store.getState().recorder).toBeNull();
  // A separate click afterwards does open the recorder, so only the tail of the double click is
  // ignored.
  await page.getByRole('button', { name: 'Записать голосовое сообщение' }).click();
  expect(conversation.dialogs.store.getState().recorder).not.toBeNull();
});

// Each text defeats a different way of measuring. The prose is 25,000 characters long. The marks
// are 5,000 accents on a single letter, so a count of visible characters would find just one. The
// line breaks show two letters but would stand 40,000 lines tall.
test.each([
  ['prose', 'Увидимся в семь у метро. '.repeat(1000)],
  ['marks', `а${'\u0301'.repeat(5000)}`],
  ['line breaks', `а${'\n'.repeat(40_000)}я`],
])('only the start of endless %s is laid out, wherever a sender can put it', async (_, text) => {
  // The long text goes into both the question and an option, as either can come from a sender.
  const poll = { question: text, options: [{ id: '1', text }] } as Message['pollData'];
  const file = write('2', { type: 'file', fileUrl: '/uploads/2', fileName: text, fileSize: 2 ** 30, text });
  const { conversation } = await showChat([
    write('1', { text, forwardedFrom: text, replyTo: { id: '0', senderName: text, text } }),
    file,
    write('3', { type: 'poll', pollData: poll }),
  ]);
  // The reply preview in the composer is another place for the text, so it is open when the page
  // is measured.
  conversation.composer.setReply(file);
  await expect.element(page.getByRole('button', { name: 'Отменить ответ' })).toBeVisible();
  // Taken over the whole page, so one place that lets the full text through is enough to fail. The
  // height below catches the line breaks, which hardly count as text to a reader but stretch the
  // list.
  expect(document.body.textContent.length).toBeLessThan(3000);
  expect(page.getByRole('log').element().scrollHeight).toBeLessThan(2000);
});

test('a folded text shows what the search found, and the rest when asked', async () => {
  // The word to find has 7,500 characters of filler on either side, far from both the start and
  // the end.
  const text = `Начало. ${'Долгая дорога. '.repeat(500)}Палатка. ${'Долгая дорога. '.repeat(500)}Конец.`;
  const { conversation } = await showChat([write('1', { text })]);
  const log = page.getByRole('log');
  await expect.element(log).not.toHaveTextContent('Палатка');
  conversation.search.setQuery('палатка');
  await expect.poll(() => log.element().querySelector('mark')?.textContent).toBe('Палатка');
  // The search brings the part around its hit into view without unfolding everything.
  await expect.element(log).not.toHaveTextContent('Конец');
  await page.getByRole('button', { name: 'Показать полностью' }).click();
  await expect.element(log).toHaveTextContent(text);
});

test('a link that the fold cuts still leads to its whole address', async () => {
  const address = `https://example.org/${'a'.repeat(2000)}`;
  await showChat([write('1', { text: address })]);
  await expect.element(page.getByRole('link')).toHaveAttribute('href', address);
  // Makes sure that the visible text really was cut; otherwise the check of `href` would prove
  // nothing about folding.
  await expect.element(page.getByRole('link')).not.toHaveTextContent(address);
});
