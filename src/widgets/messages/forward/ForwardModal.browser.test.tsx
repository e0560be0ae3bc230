import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { normalizeMessage } from '../../../../protocol/message';
import type { Room } from '../../../../protocol/records';
import { isRunning } from '../../../core/runningWork';
import { noticeStore } from '../../notices/notices';
import { SessionProvider } from '../../session/SessionProvider';
import { standInSession } from '../../testing/standInSession';
import { ForwardModal } from './ForwardModal';
import type { ForwardResult } from './targets';

const rooms = ['Анна', 'Борис', 'Вера'].map((name) => ({ id: name, type: 'dm', name }) as Room);
const chat = (name: string) => page.getByRole('checkbox', { name });
/**
 * The name matches as a part, so the button is found with any count. While forwarding runs its
 * label is another one, so the next click has to wait for the answer.
 */
const submit = page.getByRole('button', { name: 'Переслать (' });

async function open() {
  const onClose = vi.fn();
  // Each request leaves its resolver here, and `answer` settles the oldest one first.
  const answers: ((result: ForwardResult) => void)[] = [];
  const onForwardMany = vi.fn((_: Room[]) => new Promise<ForwardResult>((resolve) => answers.push(resolve)));
  const dialog = (listed: Room[]) => (
    <SessionProvider session={standInSession()}>
      <ForwardModal
        message={normalizeMessage({ text: 'Привет' })}
        rooms={listed}
        currentRoomId="Анна"
        {...{ onClose, onForwardMany }}
      />
    </SessionProvider>
  );
  const { rerender, unmount } = await render(dialog(rooms));
  // An empty list of missed chats means success, as the failure text is then empty too. The dialog
  // doesn't read `reached`, so 0 does no harm.
  const answer = (missed: Room[]) =>
    answers.shift()?.({ reached: 0, missed, failure: missed.length > 0 ? 'Не вышло' : '' });
  // Rendering again keeps the same dialog mounted, with its ticks and its order of rows.
  return { onClose, onForwardMany, answer, unmount, list: (listed: Room[]) => rerender(dialog(listed)) };
}

test('chats get their copy in the order of the list, and those without one can be tried again', async () => {
  const { onClose, onForwardMany, answer } = await open();
  await expect.element(submit).toBeDisabled();
  await chat('Вера').click();
  // Hides the row of «Вера», which was ticked first. The call below still has to include it, and
  // after «Анна», as in the list.
  await page.getByLabelText('Поиск чата').fill('анн');
  await expect.element(chat('Вера')).not.toBeInTheDocument();
  // A search is nothing that a closed page would lose.
  expect(isRunning('unsent')).toBe(false);
  await chat('Анна').click();
  await submit.click();
  expect(onForwardMany).toHaveBeenLastCalledWith([rooms[0], rooms[2]]);

  // Leaves only «Вера» without a copy.
  answer(rooms.slice(2));
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не вышло');
  expect(onClose).not.toHaveBeenCalled();

  await submit.click();
  // No row was clicked in between: the dialog itself has narrowed the choice to the missed chat.
  expect(onForwardMany).toHaveBeenLastCalledWith([rooms[2]]);
  answer([]);
  await expect.poll(() => onClose).toHaveBeenCalledOnce();
});

test('a failure after the dialog was closed is told elsewhere', async () => {
  const { onClose, answer, unmount } = await open();
  await chat('Борис').click();
  await submit.click();
  await unmount();
  answer(rooms.slice(1, 2));
  // The dialog's own error line is gone by now, so the text has to arrive as a notice.
  await expect.poll(() => noticeStore.getState()).toEqual({ text: 'Не вышло', tone: 'error' });
  expect(onClose).not.toHaveBeenCalled();
});

test('a chosen chat that is deleted meanwhile no longer counts', async () => {
  const { list } = await open();
  await chat('Вера').click();
  await expect.element(submit).toBeEnabled();
  // Takes «Вера» out of the list while it is ticked; the count must follow the chats that are
  // left.
  await list(rooms.slice(0, 2));
  await expect.element(submit).toBeDisabled();
  await expect.element(submit).toHaveTextContent('Переслать (0)');
});

test('no chat moves away from under the pointer while others get messages', async () => {
  const { list } = await open();
  const [anna, boris, vera] = rooms as [Room, Room, Room];
  const newcomer = { ...vera, id: 'Глеб', name: 'Глеб' };
  // The known chats come back in reverse behind a new one. The rows must keep their first order,
  // with the newcomer at the end.
  await list([newcomer, vera, boris, anna]);
  const names = page
    .getByRole('checkbox')
    .elements()
    .map(({ textContent }) => textContent);
  // Matches in part, because a row's text also holds the description of its chat.
  expect(names).toEqual(['Анна', 'Борис', 'Вера', 'Глеб'].map((name) => expect.stringContaining(name)));
});
