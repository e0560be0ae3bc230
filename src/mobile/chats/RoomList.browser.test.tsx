/*
 * Checks in a browser how the list of rooms draws: which rows render again after a change, how a
 * long typing label is cut, and that a long list is only partly in the page. A mocked avatar
 * records the id of each room whose row renders. The tests change the session store directly and
 * read the result from the page or from that record.
 */
import { expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { OwnUser, Room } from '../../../protocol/records';
import { makeRoom } from '../../core/session/testing/testRecords';
import { SessionProvider, useSessionState } from '../../widgets/session/SessionProvider';
import { standInSession } from '../../widgets/testing/standInSession';
import { RoomList } from './RoomList';

/** Names of the rows that were drawn. */
const drawn = vi.hoisted(() => new Set<string>());
// Vitest moves this call above the imports, so the set it uses has to be made with vi.hoisted.
vi.mock('../../widgets/avatar/RoomAvatar', () => ({
  // Set.add returns the set, which is truthy, so the expression goes on to null: the id is
  // recorded and nothing is drawn.
  RoomAvatar: ({ room }: { room: Room }) => drawn.add(room.id) && null,
}));

const onOpen = vi.fn();
const onMenu = vi.fn();

/**
 * Gives the list a scrolling parent of fixed height. At 76 pixels a row, 600 pixels show about
 * eight rows.
 */
function ListedRooms() {
  return (
    <div data-testid="screen" style={{ height: 600, overflow: 'auto' }}>
      <RoomList rooms={useSessionState(({ rooms }) => rooms)} onOpen={onOpen} onMenu={onMenu} />
    </div>
  );
}

/**
 * Returns the session and the rooms, so that a test can change the store and reuse the same room
 * objects.
 */
async function show(count: number) {
  const rooms = Array.from({ length: count }, (_, index) => makeRoom(`Группа ${index}`));
  const session = standInSession({ user: { id: 'me' } as OwnUser, rooms });
  await render(
    <SessionProvider session={session}>
      <ListedRooms />
    </SessionProvider>,
  );
  return { session, rooms };
}

it('a new message draws its own row and no other, also when it moves up', async () => {
  const { session, rooms } = await show(12);
  const [first, second, third, ...others] = rooms as [Room, Room, Room, ...Room[]];
  // Drops the ids recorded by the first rendering, which draws the visible rows in any case.
  drawn.clear();
  // Only the third room becomes a new object and moves to the top. The others keep their identity,
  // so their memoized rows should be skipped even though their positions shift.
  session.store.setState({ rooms: [{ ...third, unreadCount: 7 }, first, second, ...others] });
  await expect.element(page.getByRole('button', { name: /Группа 2 .*7 непрочитанных/ })).toBeVisible();
  // No room object changes this time; the first room's row has to notice its typist through its
  // own subscription.
  session.store.setState({ typing: { [first.id]: [{ userId: 'anna', name: 'Анна' }] } });
  await expect.element(page.getByText('Анна печатает')).toBeVisible();
  // A set keeps the order of insertion: the row with the new message came first, then the one with
  // the typist. Any further id would mean a needless rendering.
  expect([...drawn]).toEqual([third.id, first.id]);
});

it('the long name of somebody who types is cut, and not the verb', async () => {
  const { session, rooms } = await show(1);
  // Thirty characters repeated eight times make 240, far too wide for one line.
  const name = 'Вера Вознесенская-Задунайская '.repeat(8);
  session.store.setState({ typing: { [rooms[0]?.id ?? '']: [{ userId: 'vera', name }] } });
  const verb = page.getByText('печатает', { exact: true });
  await expect.element(verb).toBeVisible();
  // If the whole label were cut as one text, the verb at its end would be pushed beyond the
  // window's right edge.
  expect(verb.element().getBoundingClientRect().right).toBeLessThan(innerWidth);
});

it('of a long list only a part is on the page, the one that is looked at', async () => {
  await show(300);
  const screen = page.getByTestId('screen').element();
  // A row with a menu has two buttons, so 300 rows drawn in full would give 600. Fewer than 120
  // shows that most are left out.
  expect(screen.querySelectorAll('button').length).toBeLessThan(120);
  // The last row enters the page only after this scroll, so the click below also proves that the
  // window follows.
  screen.scrollTop = screen.scrollHeight;
  await page.getByRole('button', { name: 'Группа 299' }).click();
  expect(onOpen).toHaveBeenLastCalledWith(expect.objectContaining({ id: 'Группа 299' }));
});
