/*
 * Draws the drawer over an open room: a summary on top, then a row of tabs and the panel of the
 * chosen one. Hooks supply the data and the actions, and `listTabs` derives the offered tabs from
 * the rights in the details. One error object is shared by the avatar upload, the confirmations,
 * the invitations and the group settings, so they all report to the same banner. State that must
 * outlive a tab is held at this level and not inside the panels.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import type { Room } from '../../../protocol/records';
import { LazyRoomBotPanel } from '../../bots/rooms/LazyRoomBotPanel';
import { RoomBotNotice } from '../../bots/rooms/RoomBotNotice';
import type { Conversation } from '../../chat/conversation';
import { BOT_TAB, type DetailsTab, detailsTab } from '../../chat/ui/details/detailsTabs';
import { MediaTab } from '../../chat/ui/details/MediaTab';
import { useAvatarPicker } from '../../chat/ui/details/useAvatarPicker';
import { type RoomDetails, useRoomDetails } from '../../chat/ui/details/useRoomDetails';
import { PhotoViewer } from '../../chat/ui/PhotoViewer';
import { describeError } from '../../core/failure';
import { type Segment, Segments } from '../../widgets/fields/Segments';
import { IconButton } from '../../widgets/kit/IconButton';
import { showNotice } from '../../widgets/notices/notices';
import { Overlay } from '../../widgets/panels/Overlay';
import { Panel } from '../../widgets/panels/Panel';
import { AvatarViewer } from '../profile/AvatarViewer';
import { SafetyNumberSection } from '../profile/SafetyNumber';
import { GroupSettings } from './GroupSettings';
import { InviteFriends } from './InviteFriends';
import { Members } from './Members';
import css from './RoomInfoDrawer.module.css';
import { RoomSummary } from './RoomSummary';
import { useDrawerError } from './useDrawerError';
import { useDrawerQuestions } from './useDrawerQuestions';
import { useMediaWording } from './useMediaWording';

const CLOSE_VIEWER = 'Закрыть просмотр изображения';
/**
 * `describeError` receives both texts with the failure, and what it returns goes to the banner.
 */
const AVATAR_FAILED = {
  refused: 'Не удалось обновить аватарку группы',
  unreachable: 'Ошибка соединения при загрузке аватарки',
};

interface RoomInfoDrawerProps {
  room: Room;
  conversation: Conversation;
  onClose: () => void;
}

/** What was shared in the open room, who is in it, and what can be done with it. Every opening starts anew. */
export function RoomInfoDrawer({ room, conversation, onClose }: RoomInfoDrawerProps) {
  const { media, roomActions } = conversation;
  const details = useRoomDetails(conversation);
  const wording = useMediaWording();
  const error = useDrawerError();
  const { confirmKick, confirmLeave, confirmDelete } = useDrawerQuestions(room, roomActions, error);
  // Holds the wish, not necessarily the tab on screen: it is checked against the offered tabs
  // below. 'images' is a good start and fallback because `listTabs` includes it for every room.
  const [chosenTab, setChosenTab] = useState<DetailsTab>('images');
  // The viewer also needs `room.displayAvatar`, so it disappears when the picture does, even while
  // this is still true.
  const [isViewingAvatar, setViewingAvatar] = useState(false);
  // Kept here, so that a look at another tab doesn't lose it.
  const [typedName, setTypedName] = useState<string | null>(null);
  // Not `useAction`: a second picture chosen during the upload must not be ignored.
  const [picker, pickAvatar] = useAvatarPicker((picture) => {
    // Clears first, so that the message of an earlier failure isn't taken for the outcome of this
    // upload.
    error.clear();
    // Each chosen picture starts its own upload and reports its own outcome, in the order in which
    // the uploads finish.
    roomActions.uploadRoomAvatar(picture).then(
      () => showNotice('Аватарка группы обновлена', 'success'),
      (failure) => error.report(describeError(failure, AVATAR_FAILED)),
    );
  });
  // Stands after all the hooks, because React needs the same hooks in the same order on every
  // render. A return further up would break that as soon as the details arrive.
  if (!details) return null;

  // Any type other than 'dm' gets the group wording, voice channels included. The text is both the
  // visible heading and the accessible name of the panel.
  const title = room.type === 'dm' ? 'Вложения и информация диалога' : 'Вложения и настройки группы';
  // Worked out on every render, so the tabs follow the current rights and counts. Take an owner on
  // 'settings' who loses `canManageGroup`: the list no longer has that value and `tab` becomes
  // 'images', while `chosenTab` still says 'settings' and takes effect again if the right returns.
  const tabs = listTabs(details);
  // The settings vanish when the group gets another owner.
  const tab = tabs.some(({ value }) => value === chosenTab) ? chosenTab : 'images';
  // Shared by the 'members' tab and the group settings, which differ only in the title they give
  // the list.
  const members = { details, roomActions, onKick: confirmKick };
  const { isGroup, canManageGroup } = details.rights;
  // One element for two places, the 'bot' tab and the group settings. Only one tab is rendered at
  // a time, so the panel is never mounted twice.
  const botPanel = (
    <LazyRoomBotPanel roomId={room.id} canManageGroup={canManageGroup} onBotsChanged={roomActions.reloadMembers} />
  );

  // `key={tab}` makes React build a new panel on every switch, so state inside a panel is lost.
  // The typed name survives because it lives above: null means nothing was typed, while an empty
  // string is an edit and stays. `onRenamed` drops the typed text only if it still equals the
  // saved name: save "A", type "AB" before the answer comes, and "AB" is kept.
  return (
    <Overlay layer="sheet" className={css.backdrop} onClose={onClose}>
      <Panel aria-label={title} className={css.drawer}>
        <header className={css.title}>
          {title}
          <IconButton icon={X} label="Закрыть" onClick={onClose} />
        </header>
        <RoomSummary
          details={details}
          onViewAvatar={() => setViewingAvatar(true)}
          onChangeAvatar={pickAvatar}
          onLeave={confirmLeave}
          onDelete={confirmDelete}
        />
        {room.type === 'dm' && room.dmPeer && <SafetyNumberSection peer={room.dmPeer} />}
        {isGroup && <RoomBotNotice roomId={room.id} className={css.botNotice} />}
        {error.text && (
          <div role="alert" className={css.error} data-qel-room-info-error="true">
            <span>{error.text}</span>
            <IconButton size="small" icon={X} label="Скрыть ошибку" onClick={error.clear} />
          </div>
        )}
        <Segments
          kind="tabs"
          fit="free"
          label="Разделы"
          mark="data-qel-room-info-tab"
          className={css.tabs}
          segments={tabs}
          value={tab}
          onChange={setChosenTab}
        />
        <div key={tab} role="tabpanel" className={css.body}>
          {tab === 'members' && (
            <>
              <InviteFriends room={room} roomActions={roomActions} error={error} />
              <Members title="Участники беседы" {...members} />
            </>
          )}
          {tab === 'bot' && botPanel}
          {tab === 'settings' && (
            <GroupSettings
              name={typedName ?? room.displayName}
              storedName={room.displayName}
              roomActions={roomActions}
              error={error}
              onTypeName={setTypedName}
              onRenamed={(name) => setTypedName((latest) => (latest === name ? null : latest))}
              onChangeAvatar={pickAvatar}
              onDelete={confirmDelete}
            >
              {botPanel}
              <Members title="Участники группы" {...members} />
            </GroupSettings>
          )}
          {tab !== 'members' && tab !== 'bot' && tab !== 'settings' && (
            <MediaTab id={tab} conversation={conversation} wording={wording} />
          )}
        </div>
        {picker}
      </Panel>
      <PhotoViewer photos={media.photos} closeLabel={CLOSE_VIEWER} />
      {isViewingAvatar && room.displayAvatar && (
        <AvatarViewer url={room.displayAvatar} closeLabel={CLOSE_VIEWER} onClose={() => setViewingAvatar(false)} />
      )}
    </Overlay>
  );
}

function listTabs({ room, rights, counts }: RoomDetails): Segment<DetailsTab>[] {
  // An empty array spreads to nothing, so a missing right simply leaves its tab out and the order
  // stays fixed. A room that is no group and can't be managed gets the four media tabs, a plain
  // group member six, and someone who manages the group seven.
  return [
    detailsTab('images', 'Фото', counts.images),
    detailsTab('videos', 'Видео', counts.videos),
    detailsTab('voice', 'Голосовые и кружки', counts.voice),
    detailsTab('files', 'Файлы', counts.files),
    ...(rights.isGroup ? [detailsTab('members', 'Участники и приглашения', counts.members ?? room.memberCount)] : []),
    ...(rights.isGroup ? [BOT_TAB] : []),
    ...(rights.canManageGroup ? [detailsTab('settings', 'Настройки группы')] : []),
  ];
}
