import { Camera, Pencil } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { MediaHistory } from '../../chat/actions/mediaHistory';
import { type RoomActions, type RoomRights, roomRights } from '../../chat/actions/roomActions';
import { MediaTab, type MediaTabId } from '../../chat/ui/details/MediaTab';
import { useAvatarPicker } from '../../chat/ui/details/useAvatarPicker';
import { PhotoViewer } from '../../chat/ui/PhotoViewer';
import { useChat } from '../../chat/ui/useChat';
import { excerpt } from '../../core/excerpt';
import { haptic } from '../../core/native/haptic';
import { avatarOfRoom } from '../../rooms/RoomAvatar';
import { useRoom } from '../../rooms/useRoom';
import { FramedAvatar } from '../../widgets/avatar/FramedAvatar';
import { Icon } from '../../widgets/kit/Icon';
import { IconButton } from '../../widgets/kit/IconButton';
import { Sheet } from '../../widgets/kit/Sheet';
import { SheetItem } from '../../widgets/kit/SheetItem';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import { DangerBlock } from './details/DangerBlock';
import { MembersTab } from './details/MembersTab';
import { RenameSheet } from './details/RenameSheet';
import css from './RoomInfoSheet.module.css';

export interface RoomInfoSheetProps {
  roomId: string;
  onClose: () => void;
}

type Tab = 'members' | 'settings' | MediaTabId;

/** Who is in the room, what was shared there, and what can be done with it. Every opening starts anew. */
export default function RoomInfoSheet({ roomId, onClose }: RoomInfoSheetProps) {
  const { openUser } = useFrame();
  const room = useRoom(roomId);
  const user = useSessionState((state) => state.user);
  const conversation = useChat().conversation(roomId);
  const { media, roomActions } = conversation;
  const [isRenaming, setRenaming] = useState(false);
  const [picker, pickAvatar] = useAvatarPicker(roomActions.uploadAvatar);
  useEffect(() => media.open(), [media]);
  useEffect(() => roomActions.open(), [roomActions]);

  const rights = room && user && roomRights(room, user);
  const tabs = useTabs(rights, media, roomActions);
  const [chosen, setChosen] = useState<Tab | null>(null);
  if (!room || !rights) return null;
  const tab = chosen ?? tabs[0]?.id ?? 'images';
  const { dmPeer } = room;
  const danger = <DangerBlock room={room} rights={rights} roomActions={roomActions} onGone={onClose} />;

  return (
    <Sheet open onClose={onClose} title={room.type === 'dm' ? 'О диалоге' : 'О беседе'} className={css.sheet}>
      <header className={css.head}>
        <FramedAvatar {...avatarOfRoom(room)} size={72} glow>
          {rights.canManage && (
            <button
              type="button"
              className={css.camera}
              aria-label="Сменить аватарку беседы"
              title="Сменить аватарку беседы"
              onClick={pickAvatar}
            >
              <Icon of={Camera} size={16} />
            </button>
          )}
        </FramedAvatar>
        <div className={css.words}>
          <div className={css.name}>
            <h3 dir="auto">{excerpt(room.displayName)}</h3>
            {rights.canManage && (
              <IconButton icon={Pencil} label="Переименовать беседу" onClick={() => setRenaming(true)} />
            )}
          </div>
          {dmPeer && (
            <button
              type="button"
              className={css.peer}
              onClick={() => {
                haptic();
                onClose();
                openUser(dmPeer);
              }}
            >
              @{dmPeer.username} • Открыть профиль
            </button>
          )}
        </div>
      </header>

      <div className={css.tabs} role="tablist" aria-label="Разделы">
        {tabs.map(({ id, label, count }) => (
          <button
            key={id}
            type="button"
            role="tab"
            aria-selected={id === tab}
            data-qel-room-info-tab={id}
            onClick={({ currentTarget }) => {
              haptic();
              setChosen(id);
              currentTarget.scrollIntoView({ block: 'nearest', inline: 'center', behavior: 'smooth' });
            }}
          >
            {label}
            {count !== undefined && ` (${count})`}
          </button>
        ))}
      </div>

      <div key={tab} role="tabpanel">
        {tab === 'members' && <MembersTab room={room} rights={rights} roomActions={roomActions} />}
        {tab === 'settings' && (
          <>
            <SheetItem
              icon={<Icon of={Pencil} size={20} />}
              label="Переименовать группу"
              onClick={() => setRenaming(true)}
            />
            <SheetItem icon={<Icon of={Camera} size={20} />} label="Сменить аватарку группы" onClick={pickAvatar} />
          </>
        )}
        {tab !== 'members' && tab !== 'settings' && <MediaTab id={tab} conversation={conversation} />}
        {(room.type === 'dm' || tab === 'members' || tab === 'settings') && danger}
      </div>

      {picker}
      {isRenaming && <RenameSheet room={room} roomActions={roomActions} onClose={() => setRenaming(false)} />}
      <PhotoViewer photos={media.photos} />
    </Sheet>
  );
}

/** Lists that are still on their way have no count yet. */
function useTabs(
  rights: RoomRights | null | undefined,
  media: MediaHistory,
  { store }: RoomActions,
): { id: Tab; label: string; count?: number }[] {
  const { phase, photos, videos, notes, files } = useStore(media.store);
  const members = useStore(store, (state) => (state.phase === 'ready' ? state.members.length : undefined));
  const count = ({ length }: readonly unknown[]) => (phase === 'ready' ? length : undefined);
  return [
    ...(rights?.isGroup ? [{ id: 'members', label: 'Участники', count: members } as const] : []),
    ...(rights?.canManage ? [{ id: 'settings', label: 'Настройки' } as const] : []),
    { id: 'images', label: 'Фото', count: count(photos) },
    { id: 'videos', label: 'Видео', count: count(videos) },
    { id: 'voice', label: 'Голосовые', count: count(notes) },
    { id: 'files', label: 'Файлы', count: count(files) },
  ];
}
