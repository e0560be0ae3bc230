import { expect, it, vi } from 'vitest';
import type { OwnUser, Room } from '../../protocol/records';
import { Unreachable } from '../core/failure';
import { noticeStore } from '../widgets/notices/notices';
import { standInSession } from '../widgets/testing/standInSession';
import type { ConfirmRequest } from './frame';
import { createRoomConfirmations } from './roomConfirmations';

function askToLeave(room: Partial<Room>, leaveRoom = async () => {}) {
  const session = standInSession({ user: { id: 'me' } as OwnUser }, { leaveRoom });
  const confirm = vi.fn<(request: ConfirmRequest) => void>();
  createRoomConfirmations(session, confirm).confirmLeaveGroup({ id: 'a', displayName: 'Поход', ...room } as Room);
  return confirm.mock.lastCall?.[0];
}

it.each([
  [{ createdBy: 'me', memberCount: 1 }, 'будут удалены'],
  [{ createdBy: 'me', memberCount: 3 }, 'права владельца'],
  [{ createdBy: 'me' }, 'права владельца'],
  [{ createdBy: 'anna', memberCount: 1 }, 'повторное приглашение'],
])('leaving %o warns of "%s"', (room, warning) => {
  expect(askToLeave(room)?.description).toContain(warning);
});

it.each([
  [async () => {}, { text: 'Вы вышли из группы «Поход»', tone: 'info' }],
  [() => Promise.reject(new Unreachable()), { text: 'Ошибка соединения при выходе из группы', tone: 'error' }],
])('the outcome is reported (%#)', async (leaveRoom, notice) => {
  await askToLeave({}, leaveRoom)?.onConfirm();
  expect(noticeStore.getState()).toEqual(notice);
});
