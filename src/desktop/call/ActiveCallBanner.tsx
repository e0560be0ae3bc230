/*
 * Shows the call that the user has joined or is joining, with the way back to its view. The room
 * comes from the call session and not from the navigation, so the strip doesn't depend on which
 * chat is open.
 */
import { callersIn } from '../../../protocol/calls';
import { isOnAir } from '../../calls/session/callState';
import { useCallRoom, useVoice } from '../../calls/session/useVoice';
import { useFrame } from '../frame';
import css from './CallBanners.module.css';
import { CallStrip, type CallStripTexts } from './CallStrip';

const TEXTS: CallStripTexts = {
  name: 'Текущий звонок',
  deafen: 'Выключить звук',
  undeafen: 'Включить звук',
  expand: { label: 'Развернуть панель звонка', title: 'Вернуться в звонок' },
  hangUp: { label: 'Отключиться от звонка', title: 'Отключиться' },
};

/** The running call. It is there from the request to join, so that a join that hangs can be cancelled. */
export function ActiveCallBanner({ place = 'inSidebar' }: { place?: 'inSidebar' | 'aboveApps' }) {
  const { go } = useFrame();
  const room = useCallRoom();
  const onAir = useVoice(isOnAir);
  if (!room) return null;

  // The section is named because the strip can also stand above the apps, away from the chats.
  const expand = () => go({ kind: 'expandCall', roomId: room.id, section: 'chats' });
  // The count is at least 1: while the room's list is still empty, `0 || 1` counts the user alone.
  return (
    <CallStrip texts={TEXTS} className={css[place]} onExpand={expand}>
      <b>
        Звонок: <bdi>{room.displayName}</bdi>
      </b>
      <span>{onAir ? `Участников: ${callersIn(room.voiceParticipants).length || 1}` : 'Подключение...'}</span>
    </CallStrip>
  );
}
