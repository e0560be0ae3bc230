/*
 * Shows a room's picture and name, its tabs and the actions for leaving or changing it.
 * `useRoomDetails` supplies the room, the rights and the counts; the rights decide which tabs and
 * buttons exist. The chosen tab selects one panel, and the media tabs share a single component.
 * Changes go through the conversation's `roomActions`, and the sheet itself holds only the chosen
 * tab and whether renaming is open. The picture picker, the rename sheet and the photo viewer are
 * drawn last, outside the panels, so switching tabs doesn't close them.
 */
import { Camera, Pencil } from 'lucide-react';
import { useRef, useState } from 'react';
import { LazyRoomBotPanel } from '../../bots/rooms/LazyRoomBotPanel';
import { RoomBotNotice } from '../../bots/rooms/RoomBotNotice';
import { BOT_TAB, type DetailsTab, detailsTab } from '../../chat/ui/details/detailsTabs';
import { MediaTab } from '../../chat/ui/details/MediaTab';
import { RoomPicture } from '../../chat/ui/details/RoomPicture';
import { useAvatarPicker } from '../../chat/ui/details/useAvatarPicker';
import { type RoomDetails, useRoomDetails } from '../../chat/ui/details/useRoomDetails';
import { PhotoViewer } from '../../chat/ui/PhotoViewer';
import { useChat } from '../../chat/ui/useChat';
import { haptic } from '../../core/native/haptic';
import { excerpt } from '../../core/tools/excerpt';
import { type Segment, Segments } from '../../widgets/fields/Segments';
import { Icon } from '../../widgets/kit/Icon';
import { IconButton } from '../../widgets/kit/IconButton';
import { showFailure, showNotice } from '../../widgets/notices/notices';
import { Sheet } from '../../widgets/panels/Sheet';
import { SheetItem } from '../../widgets/panels/SheetItem';
import { useFrame } from '../frame';
import { DangerBlock } from './details/DangerBlock';
import { MembersTab } from './details/MembersTab';
import { mediaWording } from './details/mediaWording';
import { RenameSheet } from './details/RenameSheet';
import css from './RoomInfoSheet.module.css';

export interface RoomInfoSheetProps {
  roomId: string;
  onClose: () => void;
}

/** Who is in the room, what was shared there, and what can be done with it. Every opening starts anew. */
export default function RoomInfoSheet({ roomId, onClose }: RoomInfoSheetProps) {
  const { openUserProfile } = useFrame();
  const conversation = useChat().conversation(roomId);
  const { media, roomActions } = conversation;
  const [isRenaming, setRenaming] = useState(false);
  // Stays null until a tab is tapped, so the default can follow the details, which may not be
  // there on the first render.
  const [chosen, setChosen] = useState<DetailsTab | null>(null);
  const tabBar = useRef<HTMLDivElement>(null);
  // Not `useAction`: a second picture chosen during the upload must not be ignored.
  const uploadAvatar = (picture: File) =>
    roomActions.uploadRoomAvatar(picture).then(
      () => showNotice('Аватарка беседы обновлена', 'success'),
      (error) => showFailure(error, 'Ошибка загрузки аватарки'),
    );
  // `picker` has to be drawn for `pickAvatar` to have something to work with; it stands once near
  // the end and serves the header as well as the settings tab. A failed upload ends in a notice,
  // so the promise handed to it doesn't reject for that reason.
  const [picker, pickAvatar] = useAvatarPicker(uploadAvatar);
  const details = useRoomDetails(conversation);
  // Below all the hooks, so their order stays the same whether or not there are details.
  if (!details) return null;

  const { room, rights } = details;
  const tabs = listTabs(details);
  // The first tab is the default: members in a group, images elsewhere. `listTabs` never returns
  // an empty list, so the last fallback mainly satisfies the type.
  const tab = chosen ?? tabs[0]?.value ?? 'images';
  const { dmPeer } = room;
  // Besides switching, it brings the tapped tab to the middle of the bar, as the next one may be
  // partly out of view. The button is found by the attribute that `Segments` gets as `mark`, so
  // the two names must stay equal. If it isn't found, only the scrolling is left out.
  const choose = (next: DetailsTab) => {
    haptic();
    setChosen(next);
    const button = tabBar.current?.querySelector(`[data-qel-room-info-tab=${next}]`);
    button?.scrollIntoView({ block: 'nearest', inline: 'center', behavior: 'smooth' });
  };
  // Made once and placed at the end of the panel: under every tab in a direct chat, but in other
  // rooms only under members and settings.
  const danger = <DangerBlock room={room} rights={rights} roomActions={roomActions} onGone={onClose} />;

  // `key={tab}` mounts the panel anew for each tab. Without it, going from images to videos would
  // keep the same `MediaTab` and its state, and going from bot to settings the same bot panel. The
  // settings tab shows that panel too, with renaming and the picture below it.
  return (
    <Sheet open onClose={onClose} title={room.type === 'dm' ? 'О диалоге' : 'О беседе'} className={css.sheet}>
      <header className={css.head}>
        <RoomPicture
          room={room}
          size={72}
          changeLabel="Сменить аватарку беседы"
          onChange={rights.canManageGroup ? pickAvatar : undefined}
        />
        <div>
          <div className={css.name}>
            <h3 dir="auto">{excerpt(room.displayName)}</h3>
            {rights.canManageGroup && (
              <IconButton icon={Pencil} label="Переименовать беседу" onClick={() => setRenaming(true)} />
            )}
          </div>
          {dmPeer && (
            <button
              type="button"
              className={css.peer}
              onClick={() => {
                // The sheet closes before the profile opens, so the profile doesn't come up behind
                // it.
                haptic();
                onClose();
                openUserProfile(dmPeer);
              }}
            >
              @{dmPeer.username} • Открыть профиль
            </button>
          )}
        </div>
      </header>

      <div ref={tabBar} className={css.tabs}>
        <Segments
          kind="tabs"
          fit="free"
          label="Разделы"
          mark="data-qel-room-info-tab"
          segments={tabs}
          value={tab}
          onChange={choose}
        />
      </div>

      <div key={tab} role="tabpanel">
        {tab === 'members' && (
          <>
            <RoomBotNotice roomId={roomId} className={css.botNotice} />
            <MembersTab details={details} roomActions={roomActions} />
          </>
        )}
        {(tab === 'bot' || tab === 'settings') && (
          <LazyRoomBotPanel
            roomId={roomId}
            canManageGroup={rights.canManageGroup}
            onBotsChanged={roomActions.reloadMembers}
          />
        )}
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
        {tab !== 'members' && tab !== 'bot' && tab !== 'settings' && (
          <MediaTab id={tab} conversation={conversation} wording={mediaWording} />
        )}
        {(room.type === 'dm' || tab === 'members' || tab === 'settings') && danger}
      </div>

      {picker}
      {isRenaming && <RenameSheet room={room} roomActions={roomActions} onClose={() => setRenaming(false)} />}
      <PhotoViewer photos={media.photos} />
    </Sheet>
  );
}

/**
 * The order counts, since the first entry is opened by default. A group's manager gets seven tabs,
 * another member six without the settings, and a room that is no group and can't be managed just
 * the four for media.
 */
function listTabs({ rights, counts }: RoomDetails): Segment<DetailsTab>[] {
  return [
    ...(rights.isGroup ? [detailsTab('members', 'Участники', counts.members), BOT_TAB] : []),
    ...(rights.canManageGroup ? [detailsTab('settings', 'Настройки')] : []),
    detailsTab('images', 'Фото', counts.images),
    detailsTab('videos', 'Видео', counts.videos),
    detailsTab('voice', 'Голосовые', counts.voice),
    detailsTab('files', 'Файлы', counts.files),
  ];
}
