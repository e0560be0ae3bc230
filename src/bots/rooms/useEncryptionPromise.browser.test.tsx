/*
 * Renders the hook inside a session provider and checks that its answer follows the session's
 * store. A developer in a `dm` room sees no promise while a bot is among the voice participants,
 * and sees it once the bot has left, without a remount.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { VoiceParticipant } from '../../../protocol/calls';
import type { OwnUser, Room } from '../../../protocol/records';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { standInSession } from '../../widgets/testing/standInSession';
import { useEncryptionPromise } from './useEncryptionPromise';

function Mark() {
  return useEncryptionPromise('kitchen') ? 'E2EE' : 'Без знака';
}

test('nothing promises encryption while a voice bot listens to the call', async () => {
  const voiceParticipants = [{ isBot: false }, { isBot: true }] as VoiceParticipant[];
  const room = { id: 'kitchen', type: 'dm', voiceParticipants } as Room;
  const session = standInSession(
    { user: { id: 'anna', isDev: true } as OwnUser, rooms: [room] },
    {
      // `useRoomBots` registers its clean-up on first use, even for a room whose bots aren't
      // needed, so the session must offer this.
      registerAbility: () => () => undefined,
    },
  );
  await render(
    <SessionProvider session={session}>
      <Mark />
    </SessionProvider>,
  );
  await expect.element(page.getByText('Без знака')).toBeVisible();
  session.store.setState({ rooms: [{ ...room, voiceParticipants: voiceParticipants.slice(0, 1) }] });
  await expect.element(page.getByText('E2EE')).toBeVisible();
});
