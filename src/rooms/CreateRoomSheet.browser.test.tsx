import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { compact, wide } from '../core/session/layoutPolicy';
import type { Session } from '../core/session/session';
import { makeRoom } from '../core/session/testing/testRecords';
import { clearNotice, noticeStore } from '../widgets/notices/notices';
import { markPlace } from '../widgets/overlays/markPlace';
import { SessionProvider } from '../widgets/session/SessionProvider';
import { standInSession } from '../widgets/testing/standInSession';
import { CreateRoomSheet } from './CreateRoomSheet';
import { useRoomCreation } from './useRoomCreation';

/**
 * The smallest host for the dialog: the button and the sheet share one creation object, and
 * openRoom comes from the test so that it can be observed.
 */
function Screen({ openRoom }: { openRoom: (roomId: string) => void }) {
  const creation = useRoomCreation({ markVisit: markPlace, openRoom });
  return (
    <>
      <button type="button" onClick={() => creation.open()}>
        Открыть
      </button>
      <CreateRoomSheet creation={creation} />
    </>
  );
}

test.each([
  { layout: compact, createsByEnter: false },
  { layout: wide, createsByEnter: true },
])('Enter after the name ($layout.layout)', async ({ layout, createsByEnter }) => {
  const room = makeRoom('Поход');
  // Reports the room through onListed before the promise resolves, so the caller hears of it
  // twice; openRoom must still be called only once.
  const createRoom = vi.fn<Session['createRoom']>(async (_name, _type, _friendIds, onListed) => {
    onListed?.(room);
    return { room, notInvited: [] };
  });
  const openRoom = vi.fn();
  await render(
    <SessionProvider session={standInSession({}, { getPolicy: () => layout, createRoom })}>
      <Screen openRoom={openRoom} />
    </SessionProvider>,
  );
  await page.getByRole('button', { name: 'Открыть' }).click();
  // The keys go to whatever has the focus, so this also requires the name field to be focused when
  // the dialog opens.
  await userEvent.keyboard('Поход{Enter}');
  // On a phone it only closes the keyboard: friends may be chosen next.
  expect(createRoom).toHaveBeenCalledTimes(createsByEnter ? 1 : 0);
  if (!createsByEnter) await page.getByRole('button', { name: 'Создать' }).click();

  // This waits until the creation has closed the dialog, so the plain checks after it need no
  // polling.
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  expect(createRoom.mock.calls.map(([name]) => name)).toEqual(['Поход']);
  expect(openRoom).toHaveBeenCalledExactlyOnceWith(room.id);
});

test.each([compact, wide])('whoever has no friends yet reads how to find them ($layout)', async (layout) => {
  // While friends are loading, an empty list does not yet mean that there are none.
  const session = standInSession({ friendsPhase: 'loading' }, { getPolicy: () => layout });
  await render(
    <SessionProvider session={session}>
      <Screen openRoom={() => undefined} />
    </SessionProvider>,
  );
  await page.getByRole('button', { name: 'Открыть' }).click();
  const advice = page.getByText('У вас пока нет друзей. Добавьте их во вкладке «Друзья».');
  await expect.element(advice).not.toBeInTheDocument();
  // The dialog stays open here, so the advice has to appear from the change of the store alone.
  session.store.setState({ friendsPhase: 'ready' });
  await expect.element(advice).toBeVisible();
});

/** Asks for the group "Поход", whose creation takes until the test answers. */
async function startCreating() {
  // The notice store outlives a test. Both tests below wait for the same text, so an old notice
  // could satisfy the second one too early.
  clearNotice();
  const answers: (() => void)[] = [];
  const createRoom = vi.fn<Session['createRoom']>(async (name, _type, _friendIds, onListed) => {
    // Each call parks its resolver here, in the order of the calls: answers[0] ends the first
    // creation and answers[1] the second.
    await new Promise<void>((resolve) => answers.push(resolve));
    onListed?.(makeRoom(name));
    return { room: makeRoom(name), notInvited: [] };
  });
  const openRoom = vi.fn();
  await render(
    <SessionProvider session={standInSession({}, { getPolicy: () => wide, createRoom })}>
      <Screen openRoom={openRoom} />
      <input aria-label="Сообщение" />
    </SessionProvider>,
  );
  await page.getByRole('button', { name: 'Открыть' }).click();
  await userEvent.keyboard('Поход{Enter}');
  // Closes the dialog while the request is pending. The creation goes on, and its result arrives
  // once the test answers.
  await page.getByRole('button', { name: 'Отмена' }).click();
  return { answers, createRoom, openRoom };
}

test('a group whose dialog was closed does not open in the middle of a sentence, but says that it is there', async () => {
  const { answers, openRoom } = await startCreating();
  // Filling the field moves the focus there, as if the user had gone on to write a message.
  await page.getByLabelText('Сообщение').fill('Купи хле');
  answers[0]?.();
  await expect.poll(noticeStore.getState).toEqual({ text: 'Группа «Поход» создана', tone: 'success' });
  // Checked only after the notice has appeared; any earlier it would pass merely because the
  // answer was still on its way.
  expect(openRoom).not.toHaveBeenCalled();
});

test('the next group is created beside a slow one, which leaves the dialog and the new name alone', async () => {
  const { answers, createRoom, openRoom } = await startCreating();
  await page.getByRole('button', { name: 'Открыть' }).click();
  const name = page.getByLabelText('Название группы');
  // The first request is still pending, yet the reopened dialog behaves like a new one: its button
  // is disabled before a name is typed.
  await expect.element(page.getByRole('button', { name: 'Создать группу' })).toBeDisabled();
  await name.fill('Дача');
  answers[0]?.();
  await expect.poll(() => noticeStore.getState()?.text).toBe('Группа «Поход» создана');
  // The late answer must neither close this dialog nor clear what was typed for the next group.
  await expect.element(name).toHaveValue('Дача');

  await userEvent.keyboard('{Enter}');
  // answers[1] exists only after the second call. Without this wait the optional call below could
  // silently do nothing, and the dialog would stay open.
  await expect.poll(() => createRoom).toHaveBeenCalledTimes(2);
  answers[1]?.();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  // Exactly one call also proves that the first group was never opened.
  expect(openRoom).toHaveBeenCalledExactlyOnceWith('Дача');
});
