import { expect, it, vi } from 'vitest';
import type { OwnUser, Room } from '../../protocol/records';
import { Failure } from '../core/failure';
import { standInSession } from '../widgets/gallery/standInSession';
import { createFrame } from './frame';

const room = (id: string) => ({ id }) as Room;

function openFrame(state: Parameters<typeof standInSession>[0]) {
  const refresh = vi.fn();
  const toast = vi.fn();
  const session = standInSession({ user: { id: 'me' } as OwnUser, ...state }, { refresh });
  const frame = createFrame(session, toast);
  frame.follow();
  return { frame, refresh, toast, session, openRoomId: () => frame.navigation.getState().openRoomId };
}

it('a notification opens its chat as soon as the list holds it, and the chat closes when it is deleted', () => {
  const { frame, refresh, session, openRoomId } = openFrame({ roomsPhase: 'ready', rooms: [room('a')] });
  frame.openRoom('a');
  expect(refresh).not.toHaveBeenCalled();
  frame.openRoom('b');
  expect(refresh).toHaveBeenCalledOnce();
  expect(openRoomId()).toBe('a');

  session.store.setState({ rooms: [room('b'), room('a')] });
  expect(openRoomId()).toBe('b');
  session.store.setState({ rooms: [room('a')] });
  expect(openRoomId()).toBeNull();
});

it('a failure is told in its own words, raw errors in ours, and cancelling in none', async () => {
  const { frame, toast } = openFrame({});
  const abort = Object.assign(new Failure('Отменено'), { name: 'AbortError' });
  for (const error of [new Failure('Чат удалён'), new TypeError('fetch failed'), abort]) {
    expect(await frame.attempt(() => Promise.reject(error), 'Ошибка открытия чата')).toBe(false);
  }
  expect(toast.mock.calls).toEqual([['Чат удалён'], ['Ошибка открытия чата']]);
});
