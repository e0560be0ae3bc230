/*
 * Checks how pages of messages from the server are merged into the messages an open room already
 * shows. Small numbers stand for messages: they become ids such as `m3`, and a higher number is a
 * later message, so a table row can be read as a timeline. The newest page, a page before a known
 * message and an older page each have their own merge and their own cases. The last test covers
 * single messages that arrive out of order.
 */
import { describe, expect, it } from 'vitest';
import type { Message } from '../../../../protocol/records';
import { insertMessage } from '../messageOrder';
import type { OpenRoom } from '../sessionState';
import { makeMessage, openGroup } from '../testing/testRecords';
import { mergeEarlierPage, mergeNewestPage, mergeOlderPage } from './pagination';

const list = (...numbers: number[]) => numbers.map((number) => makeMessage(`m${number}`));
const ids = (messages: { id: string }[]) => messages.map(({ id }) => id.slice(1)).join();
/**
 * The given fields are spread last and win over what `openGroup` sets, so a case can ask for
 * another phase or `hasMore`.
 */
const open = (fields: Partial<OpenRoom>, ...numbers: number[]): OpenRoom => ({
  ...(openGroup(...list(...numbers)) as OpenRoom),
  ...fields,
});

describe('the newest page', () => {
  // Loaded 1 to 4 with the page 2, 4: the page starts at 2, before the last loaded 4, so nothing
  // is missing between them. Of the loaded ones only 1 is kept as older; 3 lies within the page's
  // stretch but not on it, so it is gone. In the row with `missingAfter`, the page is compared
  // with m2 and not with m9, which came after the gap, so everything is replaced.
  it.each([
    { when: 'overlaps', loaded: [1, 2, 3, 4], page: [3, 4, 5], shows: '1,2,3,4,5' },
    { when: 'lacks what was deleted meanwhile', loaded: [1, 2, 3, 4], page: [2, 4], shows: '1,2,4' },
    { when: 'does not reach back to what is loaded', loaded: [1, 2], page: [7, 8], shows: '7,8' },
    {
      when: 'does not reach back, though a message has come since',
      loaded: [1, 2, 9],
      missingAfter: { id: 'm2', createdAt: 2 },
      page: [7, 8, 9],
      shows: '7,8,9',
    },
    { when: 'is all there is', loaded: [1, 2, 3], page: [2, 3], hasMore: false, shows: '2,3' },
    { when: 'is empty', loaded: [1], page: [], hasMore: false, shows: '' },
  ])('that $when', ({ loaded, page, shows, missingAfter, hasMore = true }) => {
    const merged = mergeNewestPage(open({ missingAfter }, ...loaded), { messages: list(...page), hasMore });
    expect(ids(merged.messages)).toBe(shows);
    expect(merged).toMatchObject({ phase: 'ready' });
    // The newest page closes the gap or throws away what was before it, so the mark must not
    // survive the merge.
    expect(merged.missingAfter).toBeUndefined();
  });

  it('neither loses nor moves a message that has the time of another one', () => {
    const [one, another] = ['b', 'a'].map((id) => makeMessage(id, { createdAt: 2 })) as [Message, Message];
    const loaded = { ...open({}), messages: [...list(1), one, another, ...list(3)] };
    const merge = (messages: Message[], page: Message[]) =>
      mergeNewestPage({ ...loaded, messages }, { messages: page, hasMore: true }).messages.map(({ id }) => id);
    // The page starts with `a` at time 2. `b` has the same time and isn't on the page, so it stays
    // only because the comparison is `<=`; with `<` it would be lost.
    expect(merge(loaded.messages, [another, ...list(3)])).toEqual(['m1', 'b', 'a', 'm3']);
    // Between the two there may be others, which come with the older page.
    expect(merge([...list(1), one], [another, ...list(3)])).toEqual(['a', 'm3']);
  });

  it('says whether there are older messages than the oldest one shown', () => {
    const page = { messages: list(3, 4), hasMore: true };
    // Messages 1 and 2 stay in front of the page, so the room's own answer about older ones still
    // holds. In the next case nothing stays in front, and the page's answer counts.
    expect(mergeNewestPage(open({ hasMore: false }, 1, 2, 3), page).hasMore).toBe(false);
    expect(mergeNewestPage(open({ hasMore: false }, 3), page).hasMore).toBe(true);
    // A message that came before anything was loaded is not the room's first one.
    expect(mergeNewestPage(open({ phase: 'loading', hasMore: false }, 2, 3), page).hasMore).toBe(true);
  });

  it('keeps the record of a message that did not change', () => {
    const before = open({}, 1, 2);
    const merged = mergeNewestPage(before, {
      messages: [makeMessage('m1'), makeMessage('m2', { isRead: true })],
      hasMore: false,
    });
    // m1 is equal in content and keeps its old object, while m2 differs in `isRead` and gets the
    // new one. Identity is compared here, since `toEqual` would not notice a copy.
    expect(merged.messages.map((message, index) => message === before.messages[index])).toEqual([true, false]);
  });
});

// Only 1 to 4 are merged with the page; m5 and m6 are put back behind the result. In the third row
// the page starts at 0, nothing older is left in front of it, and so its own `hasMore` is taken.
it.each([
  { when: 'lacks what was deleted meanwhile', page: [2, 4], hasMore: true, shows: '1,2,4,5,6', leavesMore: false },
  { when: 'begins with the first message of all', page: [2, 4], hasMore: false, shows: '2,4,5,6', leavesMore: false },
  { when: 'begins before what is loaded', page: [0, 1, 2, 4], hasMore: true, shows: '0,1,2,4,5,6', leavesMore: true },
  { when: 'is empty', page: [], hasMore: false, shows: '5,6', leavesMore: false },
])('a page before a loaded message that $when leaves what follows alone', ({ page, hasMore, shows, leavesMore }) => {
  const merged = mergeEarlierPage(open({}, 1, 2, 3, 4, 5, 6), { messages: list(...page), hasMore }, 'm5');
  expect([ids(merged.messages), merged.hasMore]).toEqual([shows, leavesMore]);
});

it('an older page goes in front, without what is there already', () => {
  const merged = mergeOlderPage(open({ loadingOlder: true }, 3, 4), { messages: list(1, 2, 3), hasMore: false });
  expect([ids(merged.messages), merged.hasMore, merged.loadingOlder]).toEqual(['1,2,3,4', false, false]);
});

it('messages stand by time, those of the same time as they came, and each once', () => {
  const sameTime = ['b', 'a'].map((id) => makeMessage(id, { createdAt: 2 }));
  // 3, b, a and 3 again come before or after their neighbours in time, and b and a come twice. The
  // repeated ones must neither add a row nor change the order of b and a.
  const arriving = [...list(3), ...sameTime, ...list(1, 3), ...sameTime];
  const shown = arriving.reduce(insertMessage, []);
  expect(shown.map(({ id }) => id)).toEqual(['m1', 'b', 'a', 'm3']);
});
