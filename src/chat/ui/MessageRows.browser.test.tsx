/*
 * Checks in a real browser where the list stands after messages, pictures, banners or a new layout
 * arrive. `openList` draws `MessageRows` with a plain row inside a fixed scroll box attached to
 * `conversation.follow`, and hands back the conversation's controls with measuring helpers. Most
 * tests scroll, change messages or sizes, wait for frames and compare a row's top with the one
 * measured before.
 */
import type { CSSProperties } from 'react';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import type { Message } from '../../../protocol/records';
import { rowElementId } from '../list/rowsInView';
import { type Operations, openConversation, write } from '../testing/testConversation';
import { MessageRows, type RowProps } from './MessageRows';

const drawn = vi.fn<(messageId: string) => void>();

/**
 * Heights differ between rows: a text of two characters gives 40 + 2 * 20 = 80 px, one of three
 * gives 40 px.
 */
function Row({ row: { message, isNewDay } }: RowProps) {
  drawn(message.id);
  return (
    <>
      {isNewDay && <p>Сегодня</p>}
      <div id={rowElementId(message.id)} style={{ height: 40 + (message.text.length % 3) * 20 }}>
        {message.text}
      </div>
    </>
  );
}

/**
 * `to` is left out. Ids and times depend only on the number, so `history(0, 65)` is `history(0,
 * 60)` with five messages added at the end.
 */
const history = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, index) => write(`${from + index}`, { createdAt: 1000 + from + index }));

/**
 * `layout` is the key of the box: another value makes React replace the element, while `list` and
 * `fromEnd` go on reading the first one.
 */
async function openList(messages: Message[], operations: Operations = {}, style: CSSProperties = {}) {
  const opened = openConversation(operations);
  const { conversation, show } = opened;
  show(messages);
  const draw = (layout: string) => (
    <div
      key={layout}
      ref={conversation.follow.attach}
      data-testid="list"
      style={{ height: 400, overflowY: 'auto', position: 'fixed', inset: '0 0 auto', ...style }}
    >
      <div>
        <MessageRows conversation={conversation} Row={Row} />
      </div>
    </div>
  );
  const { rerender } = await render(draw('compact'));
  const list = document.querySelector<HTMLElement>('[data-testid="list"]');
  if (!list) throw new Error('no list');
  const fromEnd = () => Math.round(list.scrollHeight - list.scrollTop - list.clientHeight);
  // Nobody scrolls before the chat has opened at its end.
  await expect.poll(fromEnd).toBe(0);
  await nextFrame();
  return {
    ...opened,
    list,
    follow: conversation.follow,
    /** Null closes the list. */
    changeLayout: (layout: string | null) => rerender(layout && draw(layout)),
    fromEnd,
    // Measured from the top of the viewport, so moving the list counts as well as scrolling it.
    // Gives NaN for a row that isn't in the document.
    topOf: (id: string) =>
      Math.round(document.getElementById(rowElementId(id))?.getBoundingClientRect().top ?? Number.NaN),
  };
}

/**
 * Two frames, because the first callback still runs before its frame is painted. By the second,
 * that frame's resize observers have run too.
 */
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
const scrollTo = async (list: HTMLElement, top: number) => {
  list.scrollTop = top;
  await nextFrame();
};

test('a chat opens at its end and stays there while things arrive', async () => {
  const { list, show, fromEnd, follow } = await openList(history(0, 60));
  show(history(0, 65));
  await nextFrame();
  expect(fromEnd()).toBe(0);

  const late = document.getElementById(rowElementId('50'));
  if (late) late.style.height = '500px';
  list.style.height = '200px';
  await nextFrame();
  expect(fromEnd()).toBe(0);
  expect(follow.store.getState()).toEqual({ isAway: false, unseen: 0 });
});

test('who reads further up is left alone until a message of their own', async () => {
  const { list, show, topOf, fromEnd, follow } = await openList(history(0, 60));
  await scrollTo(list, 1000);
  const before = topOf('30');
  show(history(0, 63));
  await expect.poll(follow.store.getState).toEqual({ isAway: true, unseen: 3 });
  expect(topOf('30')).toBe(before);

  // A banner appears above the list.
  list.style.top = '40px';
  // The bottom edge stays at 40 + 360 = 400 px, so the row must keep its place on the screen
  // though the list's top edge has moved.
  list.style.height = '360px';
  await expect.poll(() => topOf('30')).toBe(before);

  show([...history(0, 63), write('mine', { createdAt: 5000, senderId: 'me' })]);
  await expect.poll(fromEnd).toBe(0);
  expect(follow.store.getState()).toEqual({ isAway: false, unseen: 0 });
});

test('who goes up while his photo is on its way stays there when it arrives', async () => {
  // Never settles, so the upload is still running when the reader scrolls up.
  const uploadFile = () => new Promise<void>(() => undefined);
  const { list, show, conversation, topOf, fromEnd } = await openList(history(0, 60), { uploadFile });
  const photo = write('photo', { createdAt: 5000, senderId: 'me', type: 'file', fileUrl: '/1', fileName: 'озеро.jpg' });
  conversation.transfers.stageAttachments([new File(['озеро'], 'озеро.jpg')]);
  conversation.transfers.sendStagedAttachments();
  await scrollTo(list, 1000);
  const before = topOf('30');
  show([...history(0, 60), photo]);
  await nextFrame();
  expect(topOf('30')).toBe(before);

  // The photo was sent before the scroll and may not pull the reader down; a text that comes
  // without an upload must.
  show([...history(0, 60), photo, write('text', { createdAt: 5001, senderId: 'me' })]);
  await expect.poll(fromEnd).toBe(0);
});

test('a change of layout keeps the reader’s place, and the next visit begins at the end', async () => {
  const { list, topOf, changeLayout, follow, leave, chat, show } = await openList(history(0, 100));
  await scrollTo(list, 1500);
  const before = topOf('40');
  await changeLayout('wide');
  // Makes sure the element was really replaced: the place can't have survived in the old element's
  // `scrollTop`.
  expect(list.isConnected).toBe(false);
  await nextFrame();
  expect([topOf('40'), follow.store.getState().isAway]).toEqual([before, true]);

  await changeLayout(null);
  leave();
  await nextFrame();
  chat.enter('room');
  show(history(0, 100));
  await changeLayout('wide');
  await nextFrame();
  expect([topOf('99') < 400, follow.store.getState().isAway]).toEqual([true, false]);
});

// A negative `top` counts from where the list opened, its end. `lift` is how far the row must rise
// when the list shrinks from 380 to 150 px: all 230 px if the bottom edge is kept, half of that,
// 115 px, if the middle is. A `right` of -200px also makes the list 200 px wider.
test.each([
  { when: 'the keyboard opens', keeps: 'what stood above the field', top: 1000, id: '25', lift: 230 },
  { when: 'it opens near the end', keeps: 'what stood above the field', top: -150, id: '58', lift: 230 },
  { when: 'the phone is turned', keeps: 'what stood in the middle', top: 1000, id: '25', lift: 115, right: '-200px' },
])('when $when, $keeps stays in sight', async ({ top, id, lift, right = '0px' }) => {
  const { list, topOf } = await openList(history(0, 60));
  await scrollTo(list, top < 0 ? list.scrollTop + top : top);
  const before = topOf(id);
  // The step from 400 to 380 px must move nothing, and growing back must undo the lift exactly.
  for (const [height, lifted] of [
    [380, 0],
    [150, lift],
    [380, 0],
  ] as const) {
    list.style.height = `${height}px`;
    list.style.right = lifted ? right : '0px';
    await nextFrame();
    expect(topOf(id)).toBe(before - lifted);
  }
});

// `overflow-anchor: none` switches off the browser's own scroll anchoring, so the page has to
// correct the position; with `auto` the two must not both correct it.
test.each([
  ['that keeps the place itself', 'auto'],
  ['that leaves it to the page', 'none'],
] as const)('pictures that arrive above move no message, in a browser %s', async (_, overflowAnchor) => {
  const { list, topOf } = await openList(history(0, 100), {}, { overflowAnchor });
  await scrollTo(list, 2500);
  const [first] = [...list.querySelectorAll<HTMLElement>('[id]')].filter((row) => row.getBoundingClientRect().top >= 0);
  const id = first?.id.replace(rowElementId(''), '') ?? '';
  const before = topOf(id);
  const grow = (distance: number) => {
    const row = document.getElementById(rowElementId(`${Number(id) - distance}`));
    if (row) row.style.height = `${row.offsetHeight + 150}px`;
  };
  grow(3);
  await nextFrame();
  expect(topOf(id)).toBe(before);
  // One arrives while the reader scrolls.
  grow(2);
  // Scrolling up by 50 px moves the row down by 50, and the 150 px of growth must not add to it.
  await scrollTo(list, list.scrollTop - 50);
  expect(topOf(id)).toBe(before + 50);
});

test.each([0, 30])('older messages appear above without a jump, %i px from the top', async (top) => {
  const loadOlderMessages = vi.fn(async () => undefined);
  const { list, session, topOf } = await openList(history(100, 150), { loadOlderMessages });
  const { open } = session.store.getState();
  if (open) session.store.setState({ open: { ...open, hasMore: true } });
  await scrollTo(list, 400);
  expect(loadOlderMessages).not.toHaveBeenCalled();
  await scrollTo(list, top);
  expect(loadOlderMessages).toHaveBeenCalledOnce();

  const before = topOf('104');
  // Fifty rows come in above. `open` was read before `hasMore` was set, so this also puts the
  // earlier `hasMore` back.
  if (open) session.store.setState({ open: { ...open, messages: history(50, 150) } });
  await nextFrame();
  expect(topOf('104')).toBe(before);
  // What was drawn above shows its real height only now.
  await scrollTo(list, list.scrollTop - 300);
  expect(topOf('104')).toBe(before + 300);
});

test('a new message draws one row, however many there are', async () => {
  const known = history(0, 300);
  const { show } = await openList(known);
  await nextFrame();
  // Forgets the draws of the opening. `known` is passed again below, so the old messages are the
  // same objects as before.
  drawn.mockClear();
  show([...known, write('new', { createdAt: 9000 })]);
  await nextFrame();
  expect(drawn.mock.calls.flat()).toEqual(['new']);
});

test('a far message is brought into the middle and ringed for a moment', async () => {
  const { list, conversation, topOf, clock, notices } = await openList(history(0, 600));
  await nextFrame();
  conversation.follow.jumpToMessage('20', 'quote');
  await expect.poll(() => Math.abs(topOf('20') - list.clientHeight / 2)).toBeLessThan(80);
  expect(conversation.marks.getState().jumpedToId).toBe('20');
  clock.pass(1600);
  expect(conversation.marks.getState().jumpedToId).toBeNull();

  conversation.follow.jumpToMessage('gone', 'quote');
  expect(notices).toEqual([]);
  conversation.follow.jumpToMessage('gone', 'pin');
  expect(notices).toEqual(['Сообщение находится в более ранней истории чата']);
});

test('pictures that arrive around the target of a jump leave it where it is, until the reader goes on', async () => {
  const { list, follow, topOf } = await openList(history(0, 100));
  await nextFrame();
  const grow = (id: string) => {
    const row = document.getElementById(rowElementId(id));
    if (row) row.style.height = '200px';
  };
  follow.jumpToMessage('40', 'quote');
  await nextFrame();
  grow('38');
  // The target is 80 px high, so its top stands at 160 px when it is centred.
  const middle = (400 - 80) / 2;
  await expect.poll(() => topOf('40')).toBe(middle);
  for (const id of ['39', '37', '41']) grow(id);
  await nextFrame();
  expect(topOf('40')).toBe(middle);

  // The reader's scroll ends the hold on the middle: the row moves to 160 + 150 = 310 px and isn't
  // pulled back when a row below it grows.
  await scrollTo(list, list.scrollTop - 150);
  grow('42');
  await nextFrame();
  expect(topOf('40')).toBe(middle + 150);
});

test.each([0, 2])('a banner that appears %i frames into a jump does not cancel it', async (frames) => {
  const { list, follow, topOf } = await openList(history(0, 60));
  follow.jumpToMessage('45', 'quote');
  for (let frame = 0; frame < frames; frame += 1) await new Promise(requestAnimationFrame);
  list.style.top = '40px';
  list.style.height = '360px';
  // The list now spans 40 to 400 px. A centred 80 px row starts at 220 - 40 = 180, which is 20 px
  // off the 200 checked here.
  await expect.poll(() => Math.abs(topOf('45') - 200)).toBeLessThan(60);
});
