import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { compact, wide } from '../core/session/layoutPolicy';
import type { Session } from '../core/session/session';
import { makeRoom } from '../core/session/testing/testRecords';
import { SessionProvider } from '../widgets/session/SessionProvider';
import { standInSession } from '../widgets/testing/standInSession';
import { CreateRoomSheet } from './CreateRoomSheet';
import { useRoomCreation } from './useRoomCreation';

function Screen({ openRoom }: { openRoom: (roomId: string) => void }) {
  const creation = useRoomCreation({ openRoom });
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
  await userEvent.keyboard('Поход{Enter}');
  // On a phone it only closes the keyboard: friends may be chosen next.
  expect(createRoom).toHaveBeenCalledTimes(createsByEnter ? 1 : 0);
  if (!createsByEnter) await page.getByRole('button', { name: 'Создать' }).click();

  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  expect(createRoom.mock.calls.map(([name]) => name)).toEqual(['Поход']);
  expect(openRoom).toHaveBeenCalledExactlyOnceWith(room.id);
});
