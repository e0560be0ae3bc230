/*
 * Checks that a rename finishing after `GroupSettings` has unmounted still shows its notice and
 * reports the new name.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { RoomActions } from '../../chat/actions/roomActions';
import { clearNotice, noticeStore } from '../../widgets/notices/notices';
import { GroupSettings } from './GroupSettings';

test('a new name that is saved after its tab was left is told all the same', async () => {
  // The notice store is shared by the module, so one left from before could satisfy the poll
  // below.
  clearNotice();
  // Replaced by the promise's `resolve` once the rename is submitted, which lets the test choose
  // when the request ends.
  let answer = () => {};
  const submitRoomRename = () => new Promise<void>((resolve) => (answer = resolve));
  const onRenamed = vi.fn();
  const screen = await render(
    <GroupSettings
      name="Дача"
      storedName="Дом"
      roomActions={{ submitRoomRename } as Partial<RoomActions> as RoomActions}
      error={{ text: '', report: vi.fn(), clear: vi.fn() }}
      onTypeName={vi.fn()}
      onRenamed={onRenamed}
      onChangeAvatar={vi.fn()}
      onDelete={vi.fn()}
    >
      {null}
    </GroupSettings>,
  );
  await page.getByLabelText('Название группы').click();
  await userEvent.keyboard('{Enter}');
  await screen.unmount();
  // Must come after the unmount; resolving earlier would test the ordinary case.
  answer();
  await expect.poll(noticeStore.getState).toEqual({ text: 'Название группы обновлено', tone: 'success' });
  expect(onRenamed).toHaveBeenCalledExactlyOnceWith('Дача');
});
