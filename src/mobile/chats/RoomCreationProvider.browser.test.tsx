/*
 * Checks in a browser that a half-filled form for a new room survives a visit to a chat and that a
 * finished one goes away. A small component swaps the chats screen for a chat as navigation
 * changes, while the provider stays mounted above both. Creation is held open by a promise the
 * test resolves itself, so it can move to another chat in the middle of the request.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { createStore } from 'zustand/vanilla';
import type { Friendship, Room } from '../../../protocol/records';
import { outsideOfCall } from '../../calls/session/callState';
import { compact } from '../../core/session/layoutPolicy';
import type { Session } from '../../core/session/session';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { standInSession } from '../../widgets/testing/standInSession';
import { createFrame, FrameProvider, useNavigation } from '../frame';
import { ChatsScreen } from './ChatsScreen';
import { RoomCreationProvider } from './RoomCreationProvider';

/**
 * Unmounts ChatsScreen whenever a room is open. Form state kept in that screen would be lost here,
 * which is what the test relies on.
 */
function TabOrChat() {
  return useNavigation((state) => state.openRoomId) ? <p>Чат</p> : <ChatsScreen />;
}

test('the form for a new room waits while a chat is open, and is gone once its room exists', async () => {
  const friends = [{ user: { id: 'anna', username: 'anna', displayName: 'Анна', profileStyle: {} } } as Friendship];
  const room = { id: 'new', type: 'text', displayName: 'Поход' } as Room;
  // A placeholder until createRoom is called; the promise's executor then puts the real resolve
  // function here.
  let answer = () => {};
  // Stays pending until answer is called, then reports the room with nobody left uninvited.
  const createRoom: Session['createRoom'] = async () => {
    await new Promise<void>((resolve) => {
      answer = resolve;
    });
    return { room, notInvited: [] };
  };
  const operations = { getPolicy: () => compact, refresh: async () => undefined, createRoom };
  const session = standInSession({ friends, roomsPhase: 'ready' }, operations);
  const calls = { store: createStore(() => outsideOfCall), load: async () => ({ join: async () => undefined }) };
  const frame = createFrame(session, calls);
  await render(
    <SessionProvider session={session}>
      <FrameProvider frame={frame}>
        <RoomCreationProvider>
          <TabOrChat />
        </RoomCreationProvider>
      </FrameProvider>
    </SessionProvider>,
  );
  // Waiting for the chat's text ensures that the list has really been unmounted before the test
  // goes on.
  const lookIntoChat = async () => {
    frame.go({ kind: 'openRoom', roomId: 'other' });
    await expect.element(page.getByText('Чат', { exact: true })).toBeVisible();
  };

  await page.getByRole('button', { name: 'Создать канал' }).click();
  await page.getByPlaceholder('Название канала').fill('Поход');
  await page.getByRole('checkbox', { name: 'Анна' }).click();
  await lookIntoChat();
  // Back in the list, the sheet must be open again without a click, with both the name and the
  // ticked friend.
  frame.go({ kind: 'closeRoom' });
  await expect.element(page.getByPlaceholder('Название канала')).toHaveValue('Поход');
  await expect.element(page.getByRole('checkbox', { name: 'Анна' })).toBeChecked();

  // An exact name is needed, since "Создать" is also the beginning of the label "Создать канал".
  await page.getByRole('button', { name: 'Создать', exact: true }).click();
  // The person leaves for another chat while the request is still pending; only then is it
  // answered.
  await lookIntoChat();
  answer();
  // The finished room must not pull the person out of the chat they went to.
  await expect.poll(() => frame.navigation.getState().openRoomId).toBe('other');
  frame.go({ kind: 'closeRoom' });
  await expect.element(page.getByPlaceholder('Название канала')).not.toBeInTheDocument();
});
