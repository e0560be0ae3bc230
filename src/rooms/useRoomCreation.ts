import { useState } from 'react';
import type { Room } from '../../protocol/records';
import type { FailureTexts } from '../core/failure';
import type { Layout } from '../core/layoutChoice';
import { excerpt } from '../core/tools/excerpt';
import { showNotice } from '../widgets/notices/notices';
import { useForLayout } from '../widgets/session/SessionProvider';
import type { RoomOpener } from './roomOpener';
import { type GroupType, type InvitationResult, useCreateRoomForm } from './useCreateRoomForm';

interface RoomCreationPolicy {
  trimsName: boolean;
  /** The room opens as soon as it exists. Otherwise its invitations are waited for, and the sheet can't be closed. */
  opensBeforeInvitations: boolean;
  /** Missing where the opened room says enough. */
  created?: string;
  /** The person has gone on, so the room doesn't open. */
  notOpened?(room: Room): string;
  notInvited(names: string, roomName: string): string;
  failure: FailureTexts;
}

const POLICIES: Record<Layout, RoomCreationPolicy> = {
  compact: {
    trimsName: true,
    opensBeforeInvitations: false,
    created: 'Канал создан',
    notInvited: (names) => `Канал создан. Не удалось пригласить: ${names}`,
    failure: 'Не удалось создать канал',
  },
  wide: {
    trimsName: false,
    opensBeforeInvitations: true,
    notOpened: ({ type, displayName }) =>
      type === 'voice' ? `Канал «${excerpt(displayName)}» создан` : `Группа «${excerpt(displayName)}» создана`,
    notInvited: (names, roomName) => `Не удалось пригласить в «${roomName}»: ${names}`,
    failure: { refused: 'Не удалось создать беседу', unreachable: 'Ошибка соединения при создании беседы' },
  },
};

interface RoomCreationActions {
  markVisit: RoomOpener['markVisit'];
  openRoom(roomId: string): void;
  /** Tells how many friends were invited, where the layout has a place for that. */
  showStatus?(text: string): void;
}

export type RoomCreation = ReturnType<typeof useRoomCreation>;

/** The state of the sheet for a new room. It outlives the sheet: a typed name is kept, and invitations go on. */
export function useRoomCreation({ markVisit, openRoom, showStatus }: RoomCreationActions) {
  const policy = useForLayout(POLICIES);
  const [isOpen, setOpen] = useState(false);
  const close = () => setOpen(false);

  const reportInvitations = ({ room, invitedCount, notInvited }: InvitationResult) => {
    const roomName = excerpt(room.displayName);
    const names = notInvited.map(({ displayName }) => displayName).join(', ');
    if (invitedCount > 0) showStatus?.(`В «${roomName}» приглашено друзей: ${invitedCount}`);
    if (names) showNotice(policy.notInvited(names, roomName), 'error');
    else if (policy.created) showNotice(policy.created, 'success');
  };
  const form = useCreateRoomForm({
    ...policy,
    markVisit,
    onInvited: reportInvitations,
    onCreated: (room, isSameVisit) => {
      if (isSameVisit) openRoom(room.id);
      else if (policy.notOpened) showNotice(policy.notOpened(room), 'success');
      // A sheet that was locked until now can't be about the next room.
      if (isSameVisit || !policy.opensBeforeInvitations) close();
    },
  });

  /** Without a type, the last one stays chosen. */
  const open = (type: GroupType = form.type) => {
    form.setType(type);
    form.clearFriends();
    setOpen(true);
  };
  return { isOpen, isLocked: form.busy && !policy.opensBeforeInvitations, open, close, form };
}
