/*
 * Checks in a real browser that writing to somebody from their card first removes the card and
 * then asks for the chat. The frame is a stub whose `openDirectChat` marks the current place, and
 * the test asks later whether that mark still holds.
 */
import { useState } from 'react';
import { expect, it } from 'vitest';
import { render } from 'vitest-browser-react';
import { markPlace } from '../../widgets/overlays/markPlace';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { standInSession } from '../../widgets/testing/standInSession';
import { type Frame, FrameProvider } from '../frame';
import { UserProfileModal } from './UserProfileModal';

const boris = { id: 'boris', username: 'boris', displayName: 'Борис' };
const session = standInSession({}, { registerAbility: () => () => undefined });

function Card() {
  const [isOpen, setOpen] = useState(true);
  return isOpen && <UserProfileModal user={boris} onClose={() => setOpen(false)} />;
}

it('a chat is asked for once the card is gone, so that its closing does not count as going elsewhere', async () => {
  // Starts out as false, so the test also fails if `openDirectChat` is never called.
  let isStillThere = () => false;
  const openDirectChat = () => {
    isStillThere = markPlace();
  };
  const screen = await render(
    <SessionProvider session={session}>
      <FrameProvider frame={{ openDirectChat } as Partial<Frame> as Frame}>
        <Card />
      </FrameProvider>
    </SessionProvider>,
  );
  await screen.getByRole('button', { name: 'Написать сообщение' }).click();
  // Waits until the dialog has left the page, because the mark has to survive the whole closing
  // and not just the click.
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument();
  expect(isStillThere()).toBe(true);
});
