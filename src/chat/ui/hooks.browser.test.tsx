/*
 * Runs the chat's hooks in a real browser, each through a tiny component over a conversation from
 * the test helper. Fake session operations feed them, while scrolling, focus, typing and paste
 * events drive them from outside. The tests cover attachments in a scrolled list, the composer
 * field, the open room and the pinned message. What settles later is polled, and what must be true
 * at once is checked directly.
 */
import { StrictMode } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Message } from '../../../protocol/records';
import { Failure } from '../../core/failure';
import { wide } from '../../core/session/layoutPolicy';
import type { MessageChange, Session } from '../../core/session/session';
import { FileTooLarge } from '../../core/transfer/download';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import type { Conversation } from '../conversation';
import { describePinnedMessage } from '../quote';
import { openConversation, write } from '../testing/testConversation';
import { usePinnedMessage } from './bars/usePinnedMessage';
import { useComposerField } from './composer/useComposerField';
import { MessageRows, type RowProps } from './MessageRows';
import { useAttachment } from './useAttachment';
import { useConversation } from './useChat';

const MB = 1024 ** 2;
const photo = (id: string, fields: Partial<Message> = {}) =>
  write(id, { type: 'file', fileName: `${id}.jpg`, fileUrl: `/uploads/${id}`, fileSize: MB, ...fields });

/** Files that count who holds them. */
function fileStore() {
  // A count for each id and not a set, because one message can be leased twice at a time, for
  // example when StrictMode runs effects again. Every lease must be released once to bring the
  // count back to 0.
  const held = new Map<string, number>();
  const hold = (id: string, change: number) => held.set(id, (held.get(id) ?? 0) + change);
  const lease = ({ id }: Message) => {
    hold(id, 1);
    return { url: `file:${id}`, release: () => void hold(id, -1) };
  };
  // The cache answers only for files that openFile has already delivered, so the first request for
  // a message has to go through openFile.
  const opened = new Set<string>();
  const openFile = vi.fn(async (message: Message) => {
    opened.add(message.id);
    return lease(message);
  });
  const openCachedFile = (message: Message) => (opened.has(message.id) ? lease(message) : null);
  // Released ids stay in the map with a count of 0, so they are filtered out here.
  return { openFile, openCachedFile, heldIds: () => [...held].flatMap(([id, count]) => (count > 0 ? [id] : [])) };
}

function File({ row: { message }, conversation }: RowProps) {
  const file = useAttachment(conversation, message);
  return (
    <div style={{ height: 100 }}>
      {file.phase === 'ready' && file.url}
      {file.phase === 'offered' && (
        <button type="button" onClick={() => conversation.attachments.loadAttachmentOnTap(message)}>
          {message.fileName}
        </button>
      )}
      {file.phase === 'failed' && (
        <button type="button" onClick={file.retry}>
          Повторить
        </button>
      )}
    </div>
  );
}

function List({ conversation }: { conversation: Conversation }) {
  return (
    <div ref={conversation.follow.attach} data-testid="list" style={{ height: 300, overflow: 'auto' }}>
      <div>
        <MessageRows conversation={conversation} Row={File} />
      </div>
    </div>
  );
}

test('files are held only near what can be seen', async () => {
  const { heldIds, ...files } = fileStore();
  const { conversation, show } = openConversation(files);
  // Rows are 100 px high in a list of 300 px, so about three of the 200 fit. The rising createdAt
  // makes 199 the newest.
  show(Array.from({ length: 200 }, (_, index) => photo(`${index}`, { createdAt: index + 1 })));
  const { unmount } = await render(<List conversation={conversation} />, { wrapper: StrictMode });
  await expect.element(page.getByText('file:199')).toBeVisible();
  // The oldest row is far above the visible end, so its file must not stay held.
  await expect.poll(heldIds).not.toContain('0');
  // The first request is for the newest message: loading starts at the end where the list opens,
  // not at the top.
  expect(files.openFile.mock.calls[0]?.[0].id).toBe('199');

  const list = document.querySelector('[data-testid="list"]');
  if (list) list.scrollTop = 0;
  await expect.element(page.getByText('file:0')).toBeVisible();
  await expect.poll(heldIds).not.toContain('199');
  await unmount();
  // Unmounting has to give back every lease, also those from the doubled effects of StrictMode.
  await expect.poll(heldIds).toEqual([]);
});

test('a large file waits for a tap, and a failed one can be tried again', async () => {
  const { openFile, ...files } = fileStore();
  // Only the first call fails. The small photo loads by itself and takes that failure, while the
  // 30 MB film makes no call before its tap. So the retry button belongs to the photo, and its
  // second call succeeds.
  openFile.mockRejectedValueOnce(new Failure('Нет связи'));
  const { conversation, show, notices } = openConversation({ ...files, openFile });
  show([photo('small'), photo('film', { fileName: 'film.mp4', fileSize: 30 * MB, createdAt: 2000 })]);
  await render(<List conversation={conversation} />);
  await page.getByRole('button', { name: 'Повторить' }).click();
  await expect.element(page.getByText('file:small')).toBeVisible();
  await page.getByRole('button', { name: 'film.mp4' }).click();
  await expect.element(page.getByText('file:film')).toBeVisible();
  // A failed automatic load is told in its row and raises no notice.
  expect(notices).toEqual([]);
});

test('a file that is larger than its sender declared stops loading and waits for a tap', async () => {
  const { openFile: load, ...files } = fileStore();
  // The declared 100 bytes let the file start by itself, but any limit below 300 MB rejects with
  // the real size. The row then turns into an offer, and the load after the tap passes only if its
  // limit is 300 MB or more, or absent.
  const openFile: Session['openFile'] = (message, { maxBytes = Number.POSITIVE_INFINITY } = {}) =>
    maxBytes < 300 * MB ? Promise.reject(new FileTooLarge(300 * MB)) : load(message);
  const { conversation, show, notices } = openConversation({ ...files, openFile });
  show([photo('huge', { fileSize: 100 })]);
  await render(<List conversation={conversation} />);
  await page.getByRole('button', { name: 'huge.jpg' }).click();
  await expect.element(page.getByText('file:huge')).toBeVisible();
  expect(notices).toEqual([]);
});

const Field = ({ conversation }: { conversation: Conversation }) => (
  <textarea {...useComposerField(conversation, 'Сообщение...')} />
);

test('the field sends by Enter, takes pasted files and gets the focus when somebody is answered', async () => {
  const sendText = vi.fn<Session['sendText']>(async () => undefined);
  const { conversation, session } = openConversation({ sendText }, { policy: wide });
  await render(
    <SessionProvider session={session}>
      <Field conversation={conversation} />
    </SessionProvider>,
  );
  const field = page.getByRole('textbox');
  // Answering must move the focus by itself: the keyboard input below goes to whatever has the
  // focus, and nothing clicks the field.
  conversation.composer.setReply(write('вопрос'));
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard('раз{Shift>}{Enter}{/Shift}два');
  // An Enter during composition belongs to the input method, which uses it to accept a word, so it
  // must not send.
  field.element().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true }));
  expect(sendText).not.toHaveBeenCalled();
  await userEvent.keyboard('{Enter}');
  // The second argument is the text. Shift+Enter has added a line break instead of sending.
  expect(sendText.mock.calls[0]?.[1]).toBe('раз\nдва');
  await expect.element(field).toHaveValue('');

  const clipboardData = new DataTransfer();
  clipboardData.items.add(new window.File(['png'], 'снимок.png', { type: 'image/png' }));
  // The event is dispatched synchronously, so the staged file must be in the store on the next
  // line, with no polling.
  field.element().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
  expect(conversation.transfers.store.getState().staged.map(({ file }) => file.name)).toEqual(['снимок.png']);
});

test('a text that comes back before what is being typed leaves the caret at its word', async () => {
  const { conversation, session } = openConversation({}, { policy: wide });
  await render(
    <SessionProvider session={session}>
      <Field conversation={conversation} />
    </SessionProvider>,
  );
  const field = page.getByRole('textbox');
  // Four steps left from the end of these seven characters put the caret at 3, right after the
  // first word.
  await userEvent.type(field, 'раз три{ArrowLeft>4/}');
  // The returned line and its break add 8 characters in front, so the caret has to move from 3 to
  // 11. If it stayed at 3 or jumped to the end, the next word would land elsewhere.
  conversation.composer.setText('Не ушло\nраз три');
  await expect.element(field).toHaveValue('Не ушло\nраз три');
  await userEvent.keyboard(' два');
  await expect.element(field).toHaveValue('Не ушло\nраз два три');
});

test('the field leaves the focus with whoever goes on to something else', async () => {
  // Only the timeouts are faked, so a delayed focus call runs when the clock is advanced by hand.
  // Real timers come back even when the test fails.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { conversation, session } = openConversation();
  await render(
    <SessionProvider session={session}>
      <Field conversation={conversation} />
      <button type="button">Смайлики</button>
    </SessionProvider>,
  );
  const emojis = page.getByRole('button', { name: 'Смайлики' });
  conversation.composer.setReply(write('вопрос'));
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  // The focus moves on before the fake second passes. A late timer of the field that took it back
  // would fail the test.
  (emojis.element() as HTMLElement).focus();
  vi.advanceTimersByTime(1000);
  await expect.element(emojis).toHaveFocus();
});

test.each([
  ['Отчёт за май', true],
  ['', false],
  // A file manager adds the name or the path of what was copied.
  ['снимок.png', false],
  ['/home/anna/снимок.png\n', false],
])('the text %j pasted together with a picture is inserted: %s', async (text, isInserted) => {
  const { conversation, session } = openConversation();
  await render(
    <SessionProvider session={session}>
      <Field conversation={conversation} />
    </SessionProvider>,
  );
  // Text and picture travel in one clipboard, as when an application copies both.
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', text);
  clipboardData.items.add(new window.File(['png'], 'снимок.png', { type: 'image/png' }));
  // Without cancelable, preventDefault would do nothing and dispatchEvent would return true for
  // every row of the table.
  const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
  // dispatchEvent returns false once a handler has prevented the default, so true means the
  // browser is left to insert the text.
  expect(page.getByRole('textbox').element().dispatchEvent(paste)).toBe(isInserted);
  // The picture is staged in every case, whatever becomes of the text.
  expect(conversation.transfers.store.getState().staged).toHaveLength(1);
});

const Screen = ({ roomId }: { roomId: string }) => <p>{useConversation(roomId).roomId}</p>;

test('a screen opens its room once, and closes it when it goes', async () => {
  const { session, leave } = openConversation();
  // The helper's own conversation is left first, and a microtask passes before the spy is set, so
  // calls made until then are not counted.
  leave();
  await Promise.resolve();
  const setOpenRoom = vi.spyOn(session, 'setOpenRoom');
  const show = (roomId: string) => (
    <StrictMode>
      <SessionProvider session={session}>
        <Screen roomId={roomId} />
      </SessionProvider>
    </StrictMode>
  );
  const { rerender, unmount } = await render(show('a'));
  await rerender(show('b'));
  await expect.poll(() => session.store.getState().open?.roomId).toBe('b');
  // Neither the repeated effects of StrictMode nor the change from a to b may close the room in
  // between. Null is allowed only after the unmount.
  expect(setOpenRoom).not.toHaveBeenCalledWith(null);
  await unmount();
  await expect.poll(() => session.store.getState().open).toBeNull();
});

const Pinned = ({ conversation }: { conversation: Conversation }) => (
  <p>{describePinnedMessage(usePinnedMessage(conversation))}</p>
);

test('a pinned message older than the loaded pages shows its line, and follows its edits', async () => {
  // Does nothing until the session's listener replaces it. A later subscriber would take the place
  // of an earlier one.
  let happen = (_: MessageChange) => {};
  // The pinned message is not among the shown ones, so its text can only come from this call.
  const fetchSingleMessage = vi.fn(async () => write('old', { text: 'Выезд в субботу' }));
  const { conversation, session, show } = openConversation({
    fetchSingleMessage,
    onMessageChange: (listener) => {
      happen = listener;
      return () => undefined;
    },
  });
  // Sets the pin on every room in the store, which spares looking up the conversation's own.
  const pin = (pinnedMessageId: string | null) =>
    session.store.setState(({ rooms }) => ({ rooms: rooms.map((room) => ({ ...room, pinnedMessageId })) }));
  show([write('new', { text: 'Едем' })]);
  pin('old');
  await render(
    <SessionProvider session={session}>
      <Pinned conversation={conversation} />
    </SessionProvider>,
  );
  await expect.element(page.getByText('Выезд в субботу')).toBeVisible();
  show([write('new', { text: 'Едем' }), write('newer')]);
  // The edit arrives as a session event alone, since the old message is in no shown list. The hook
  // has to apply it to the copy it fetched.
  happen({ kind: 'message:updated', message: write('old', { text: 'Выезд в воскресенье' }) });
  await expect.element(page.getByText('Выезд в воскресенье')).toBeVisible();
  pin('new');
  await expect.element(page.getByText('Едем')).toBeVisible();
  // One fetch covers the whole test: neither a new message in the list, nor the edit, nor a pin on
  // a loaded message may ask again.
  expect(fetchSingleMessage).toHaveBeenCalledOnce();
});
