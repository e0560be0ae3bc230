/*
 * Renders the invitation dialog in a browser with two groups and answers the two invitations by
 * hand, in the order in which they were made. That shows which answer closes the dialog.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { compact } from '../core/session/layoutPolicy';
import type { Session } from '../core/session/session';
import { anna, boris, makeRoom } from '../core/session/testing/testRecords';
import type { FriendWording } from '../people/useFriendActions';
import { SessionProvider } from '../widgets/session/SessionProvider';
import { standInSession } from '../widgets/testing/standInSession';
import { InviteToRoomDialog } from './InviteToRoomDialog';

test('a friend is invited into a second group beside the first, and the dialog stays until the last one', async () => {
  const answers = new Map<string, () => void>();
  // Each invitation stays pending until the test calls the function stored under the room's id.
  const inviteToRoom: Session['inviteToRoom'] = (roomId) =>
    new Promise((resolve) => answers.set(roomId, () => resolve(undefined as never)));
  const session = standInSession(
    { user: anna, rooms: [makeRoom('Поход'), makeRoom('Дача')] },
    { getPolicy: () => compact, inviteToRoom },
  );
  const invited = vi.fn(() => 'Приглашён');
  const wording = { invited } as Partial<FriendWording> as FriendWording;
  const onClose = vi.fn();
  await render(
    <SessionProvider session={session}>
      <InviteToRoomDialog user={boris} wording={wording} onClose={onClose} />
    </SessionProvider>,
  );
  // Both rows are clicked before either answer, so "Дача" is the group chosen last.
  for (const name of [/Поход/, /Дача/]) await page.getByRole('button', { name }).click();
  answers.get('Поход')?.();
  await expect.poll(() => invited).toHaveBeenCalledOnce();
  // The row has its usual text again, so the first invitation is completely over when the next
  // line finds the dialog still open.
  await expect.element(page.getByRole('button', { name: /Поход/ })).toHaveTextContent('Пригласить');
  expect(onClose).not.toHaveBeenCalled();
  answers.get('Дача')?.();
  await expect.poll(() => onClose).toHaveBeenCalledOnce();
});
