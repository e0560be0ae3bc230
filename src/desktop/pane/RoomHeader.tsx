/*
 * Draws the bar above an open room: the way back, the avatar, name and status, and the buttons for
 * a call, search, deletion and the drawer. It keeps no state of its own: clicks become navigation
 * steps through `go`, calls on the `search` it was given, a profile opened by the frame, or a
 * question from `useRoomConfirmations`. The type of the room decides which controls appear.
 */
import { ArrowLeft, FolderOpen, Lock, Search as Magnifier, Settings, Trash2 } from 'lucide-react';
import { useStore } from 'zustand';
import type { Room } from '../../../protocol/records';
import { useEncryptionPromise } from '../../bots/rooms/useEncryptionPromise';
import type { Search } from '../../chat/list/search';
import { RoomStatus } from '../../chat/ui/bars/RoomStatus';
import { excerpt } from '../../core/tools/excerpt';
import { FramedAvatar } from '../../widgets/avatar/FramedAvatar';
import { avatarOfRoom } from '../../widgets/avatar/RoomAvatar';
import { Icon } from '../../widgets/kit/Icon';
import { IconButton } from '../../widgets/kit/IconButton';
import { Tag } from '../../widgets/kit/Tag';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { CallButton } from '../call/CallButton';
import { useFrame } from '../frame';
import { useRoomConfirmations } from '../roomConfirmations';
import css from './RoomHeader.module.css';

const OPEN_PROFILE = 'Открыть профиль пользователя';
const ENCRYPTION_HINT =
  'Все сообщения и файлы зашифрованы на вашем устройстве алгоритмом AES-256-GCM. Сервер не имеет ключей расшифровки.';

interface RoomHeaderProps {
  room: Room;
  search: Search;
  /**
   * Adds the button that sends 'closePane'. That step hides the pane but keeps the room open, so
   * the person can come back to it as it was.
   */
  hasBack: boolean;
  isChatInFront: boolean;
}

export function RoomHeader({ room, search, hasBack, isChatInFront }: RoomHeaderProps) {
  const { go, openUserProfile } = useFrame();
  const { confirmDeleteDirectChat } = useRoomConfirmations();
  const isDev = useSessionState(({ user }) => user?.isDev);
  const promisesEncryption = useEncryptionPromise(room.id);
  const isCreator = useSessionState(({ user }) => user?.id === room.createdBy);
  // An open search isn't visible while the chat is covered, so the button then counts as not
  // pressed, and a click brings the search forward where it would otherwise close it. The hook
  // stands to the left of `&&` so that it runs on every render.
  const isSearching = useStore(search.store, ({ isOpen }) => isOpen) && isChatInFront;
  const isDirect = room.type === 'dm';
  // Also undefined for a direct chat that has no `dmPeer`, so the code below tests `peer` for the
  // profile and `isDirect` for the type.
  const peer = isDirect ? room.dmPeer : undefined;
  // One element for two spots, of which one is used: with a peer it sits in its own button and
  // opens the profile, without one it sits inside the title button, where a click opens the
  // drawer.
  const avatar = <FramedAvatar {...avatarOfRoom(room)} online={false} size={42} glow />;

  const openDrawer = () => go({ kind: 'openDrawer' });
  const toggleSearch = () => {
    if (isSearching) return search.close();
    // The search bar isn't rendered while a call view covers the chat, so the call view has to
    // collapse as well. With no expanded call the reducer returns the same state, and this step
    // changes nothing.
    go({ kind: 'collapseCall' });
    search.open();
  };

  // Voice channels get neither the call button nor the search. In the last button only the icon
  // varies: the creator of a text room sees the gear, the same person in a direct chat the folder,
  // and both open the same drawer. Whether that drawer offers settings is decided there by
  // `canManageGroup`, not by this icon.
  return (
    <header className={css.header}>
      {hasBack && (
        <IconButton
          icon={ArrowLeft}
          label="Назад к списку чатов"
          className={css.back}
          onClick={() => go({ kind: 'closePane' })}
        />
      )}
      {peer && (
        <button
          type="button"
          className={css.face}
          aria-label={OPEN_PROFILE}
          title={OPEN_PROFILE}
          onClick={() => openUserProfile(peer)}
        >
          {avatar}
        </button>
      )}
      <button
        type="button"
        className={css.title}
        title="Открыть историю медиа, файлов и настройки"
        onClick={openDrawer}
      >
        {!peer && (
          <span className={css.face} title={isDirect ? OPEN_PROFILE : undefined}>
            {avatar}
          </span>
        )}
        <span className={css.text}>
          <span className={css.name}>
            <b dir="auto" className="qel-one-line">
              {excerpt(room.displayName)}
            </b>
            {peer?.username && <small className="qel-one-line">@{excerpt(peer.username)}</small>}
          </span>
          <span className={css.status}>
            <RoomStatus room={room} description={room.type === 'voice' ? 'Голосовой канал' : 'Текстовый канал'} />
            {promisesEncryption && (
              <span className={css.encryption} title={ENCRYPTION_HINT}>
                <Tag>
                  <Icon of={Lock} size={12} />
                  E2EE
                </Tag>
              </span>
            )}
          </span>
        </span>
      </button>
      {(isDirect || room.type === 'text') && <CallButton room={room} />}
      {room.type !== 'voice' && (
        <IconButton
          icon={Magnifier}
          label="Поиск по сообщениям"
          title="Поиск по сообщениям (Ctrl+F)"
          pressed={isSearching}
          onClick={toggleSearch}
        />
      )}
      {isDirect && <IconButton icon={Trash2} label="Удалить диалог" onClick={() => confirmDeleteDirectChat(room)} />}
      <IconButton
        icon={!isDirect && (isDev || isCreator) ? Settings : FolderOpen}
        label="История медиа, файлов и настройки группы"
        onClick={openDrawer}
      />
    </header>
  );
}
