/*
 * Exercises the draft store through what it shows and what it leaves in storage: reloads, layouts
 * with and without replies, returned texts, several pages and storage that fails. `open` makes a
 * store for anna; opening another one on the same storage plays a reload or a second page. Pages
 * hear of each other's changes with a delay, so tests with two of them wait before they look at
 * the other side.
 */
import { describe, expect, it } from 'vitest';
import type { Message } from '../../../protocol/records';
import { createMemoryPages, createMemoryStorage } from '../native/testing/memoryStorage';
import { createDraftStore } from './drafts';

const key = 'qel_drafts_anna';
/**
 * Has a file address so that a test can see it emptied when the reply is stored.
 */
const quoted = {
  id: 'm1',
  roomId: 'wide',
  senderId: 'boris',
  senderUsername: 'boris',
  senderDisplayName: 'Борис',
  text: 'Во сколько?',
  type: 'file',
  fileUrl: 'blob:gone-after-reload',
  createdAt: 5,
} as Message;

function open({ storage = createMemoryStorage(), keepsReply = true, pages = createMemoryPages(storage)().pages } = {}) {
  // An object and not a plain value: the store asks for the layout with each change, so a test can
  // switch it while the store is open.
  const layout = { keepsReply };
  const drafts = createDraftStore({ storage, draftKeepsReply: () => layout.keepsReply, tellPages: pages.tell });
  pages.onTold(drafts.followPage);
  drafts.loadDrafts('anna');
  const stored = () => JSON.parse(storage.getItem(key) ?? 'null');
  return { drafts, storage, layout, stored, texts: () => drafts.store.getState() };
}

it('carries drafts through reloads and both layouts', () => {
  const { drafts, storage, layout, stored } = open();
  drafts.setDraft('wide', 'В шесть ', quoted);
  layout.keepsReply = false;
  drafts.setDraft('compact', 'Привет', null);
  // Each entry has the form of the layout that wrote it. The later compact write touches its own
  // room only, so the reply in `wide` survives.
  expect(stored()).toMatchObject({ wide: { text: 'В шесть ', replyTo: { id: 'm1', fileUrl: '' } }, compact: 'Привет' });

  const later = open({ storage, keepsReply: false });
  expect(later.texts()).toMatchObject({
    wide: { text: 'В шесть ', replyTo: { text: 'Во сколько?' } },
    compact: { text: 'Привет', replyTo: null },
  });
  later.drafts.setDraft('wide', 'В семь', null);
  // Now the compact layout has written this room itself, so a bare text replaces the pair.
  expect(later.stored()).toEqual({ wide: 'В семь', compact: 'Привет' });
});

it('keeps a reply without text, and nothing blank', () => {
  const { drafts, storage, stored, texts } = open();
  drafts.setDraft('wide', '', quoted);
  drafts.setDraft('other', ' \n', null);
  expect(Object.keys(stored())).toEqual(['wide']);
  drafts.setDraft('wide', ' ', null);
  expect(texts()).toEqual({});
  // Without any draft left the record is removed, not stored as an empty map.
  expect(storage.names()).toEqual([]);
});

it('puts a returned text before what was typed meanwhile', () => {
  const { drafts, texts } = open();
  drafts.giveBack('a', 'Не ушло', quoted);
  expect(texts().a).toMatchObject({ text: 'Не ушло', replyTo: { id: 'm1' } });
  drafts.setDraft('b', 'Уже пишу', null);
  drafts.giveBack('b', 'Не ушло');
  expect(texts().b?.text).toBe('Не ушло\nУже пишу');
  drafts.giveBack('b', 'И это');
  // The store remembers per room what it has given back, so the second returned text follows the
  // first and still precedes the typed one.
  expect(texts().b?.text).toBe('Не ушло\nИ это\nУже пишу');
});

// The second text follows the line that the first one begins, even if that line has been
// continued. Where the first is gone, the second goes to the front.
it.each([
  ['Раз', 'Раз\nДва'],
  ['Раз, ещё раз', 'Раз, ещё раз\nДва'],
  ['Раз\nТри', 'Раз\nДва\nТри'],
  ['', 'Два'],
  ['Нет', 'Два\nНет'],
])('puts a second returned text in its place when the first one has become "%s"', (typed, expected) => {
  const { drafts, texts } = open();
  drafts.giveBack('a', 'Раз');
  drafts.setDraft('a', typed, null);
  drafts.giveBack('a', 'Два');
  expect(texts().a?.text).toBe(expected);
});

describe('two pages of one browser', () => {
  function openPages(...layouts: { keepsReply: boolean }[]) {
    // Pages opened from one call share a storage, and hear each other through `pages`.
    const openPage = createMemoryPages(createMemoryStorage());
    return layouts.map((layout) => open({ ...openPage(), ...layout })) as [
      ReturnType<typeof open>,
      ReturnType<typeof open>,
    ];
  }
  const [compact, wide] = [{ keepsReply: false }, { keepsReply: true }];
  const heard = () => new Promise((resolve) => setTimeout(resolve, 5));

  it('keep what each of them writes at the same moment', async () => {
    const [one, other] = openPages(wide, compact);
    one.drafts.setDraft('here', 'Здесь', null);
    other.drafts.setDraft('there', 'Там', null);
    await heard();
    for (const { texts } of [one, other]) {
      // Both wrote before either had heard of the other, so each has to take up the other's room
      // without losing its own.
      expect(texts()).toMatchObject({ here: { text: 'Здесь' }, there: { text: 'Там' } });
    }
  });

  it('leave the reply that only one of them keeps on the device', async () => {
    const [one, other] = openPages(wide, compact);
    one.drafts.setDraft('room', 'В шесть', quoted);
    await heard();
    other.drafts.setDraft('room', 'В семь', null);
    await heard();
    // The compact page stored and told only the text. The wide page joined it with the reply it
    // still had and stored the pair again, which a fresh store now finds.
    const later = open({ storage: one.storage });
    expect(later.texts().room).toMatchObject({ text: 'В семь', replyTo: { id: 'm1' } });
  });

  // `shown` is the reply the second page sees: it needs a first page that tells of it and a second
  // one that keeps it.
  it.each([
    { layouts: [wide, wide], shown: 'm1' },
    { layouts: [wide, compact], shown: undefined },
    { layouts: [compact, compact], shown: undefined },
  ])('show the same letter, and what one sends leaves both: $layouts', async ({ layouts, shown }) => {
    const [one, other] = openPages(...layouts);
    one.drafts.setDraft('wide', 'В шесть', quoted);
    await heard();
    expect(other.texts().wide).toMatchObject({ text: 'В шесть' });
    expect(other.texts().wide?.replyTo?.id).toBe(shown);

    other.drafts.setDraft('wide', 'В семь', other.texts().wide?.replyTo ?? null);
    await heard();
    // What the other layout doesn't show, it can't take away.
    expect(one.texts().wide).toMatchObject({ text: 'В семь', replyTo: { id: 'm1' } });

    // An empty text where the other page still has one means the draft was sent, so there the
    // reply goes too.
    other.drafts.setDraft('wide', '', null);
    await heard();
    expect(one.texts()).toEqual({});
  });

  it.each([wide, compact])(
    'keep a reply without text, whatever the compact one answers: $keepsReply',
    async (layout) => {
      const [one, other] = openPages(layout, compact);
      one.drafts.setDraft('room', '', quoted);
      await heard();
      other.drafts.setDraft('room', '', { ...quoted, id: 'm2' });
      await heard();
      other.drafts.setDraft('room', '', null);
      await heard();
      // The compact page tells only of an empty text. The text here was empty already, so this
      // doesn't count as sent, and the reply stays; 'm2' is never told.
      expect(one.texts().room?.replyTo?.id).toBe('m1');
      expect(one.stored()).toEqual(layout.keepsReply ? { room: one.texts().room } : null);
    },
  );
});

// Covers a wrong outer shape, broken JSON and entries of wrong types; the last case reads as blank
// drafts, which are dropped.
it.each(['[1]', '{"broken', 'null', '{"a":7,"b":{"text":5},"c":null}'])('reads %s as no drafts', (text) => {
  const { drafts, texts, stored } = open({ storage: createMemoryStorage({ [key]: text }) });
  expect(texts()).toEqual({});
  drafts.setDraft('room', 'Дальше', null);
  expect(stored()).toMatchObject({ room: { text: 'Дальше' } });
});

it('erases at logout, and keeps everything when the person only has to sign in again', () => {
  const { drafts, storage, texts } = open();
  drafts.setDraft('room', 'Позже', null);
  drafts.loadDrafts(null);
  // With nobody signed in the change is ignored: it is neither shown nor stored, and can't end up
  // in anna's drafts.
  drafts.setDraft('room', 'Ничьё', null);
  expect(texts()).toEqual({});
  drafts.loadDrafts('anna');
  expect(texts().room?.text).toBe('Позже');
  drafts.eraseDrafts();
  expect([texts(), storage.names()]).toEqual([{}, []]);
});

it('goes on when the device can store nothing', () => {
  const refuse = () => {
    throw new Error('full');
  };
  // Reading fails too, so loading the drafts inside `open` already has to get over it.
  const { drafts, texts } = open({ storage: { getItem: refuse, setItem: refuse, removeItem: refuse, names: refuse } });
  drafts.setDraft('room', 'Здесь', null);
  // `setDraft` shows the text before it tries to save it, so the composer has it either way.
  expect(texts().room?.text).toBe('Здесь');
});
