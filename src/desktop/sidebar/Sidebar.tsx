import { useState } from 'react';
import { UnsentBanner } from '../../chat/ui/bars/ReconnectingBanner';
import { CreateRoomSheet } from '../../rooms/CreateRoomSheet';
import { useRoomCreation } from '../../rooms/useRoomCreation';
import { AppsSection } from '../apps/AppsSection';
import { ActiveCallBanner } from '../call/ActiveCallBanner';
import { useFrame, useNavigation } from '../frame';
import { FriendsSection } from '../friends/FriendsSection';
import { RoomList } from './RoomList';
import { SearchResults } from './SearchResults';
import css from './Sidebar.module.css';
import { SidebarFooter } from './SidebarFooter';
import { SidebarHeader } from './SidebarHeader';
import { SidebarNotice } from './SidebarNotice';

export function Sidebar() {
  const section = useNavigation((state) => state.section);
  const filter = useNavigation((state) => state.filter);
  const isChatInSight = useNavigation(({ openRoomId, paneOpen }) => openRoomId !== null && paneOpen);
  const { go, markVisit, showSidebarNotice } = useFrame();
  const creation = useRoomCreation({
    markVisit,
    openRoom: (roomId) => go({ kind: 'openRoom', roomId }),
    showStatus: showSidebarNotice,
  });
  // Kept here, so that a look at the chats doesn't empty the two fields.
  const [friendsFields, setFriendsFields] = useState({ username: '', filter: '' });

  return (
    <aside className={css.sidebar} aria-label="Чаты и друзья" tabIndex={-1}>
      <SidebarHeader onCreate={() => creation.open(filter === 'voice' ? 'voice' : 'text')} />
      <SidebarNotice />
      {!isChatInSight && <UnsentBanner />}
      <SearchResults />
      {/* The key makes each list start at its top. */}
      <div key={`${section} ${filter}`} className={css.content}>
        {section === 'chats' && <RoomList filter={filter} onCreate={creation.open} />}
        {section === 'friends' && <FriendsSection fields={friendsFields} setFields={setFriendsFields} />}
        {section === 'apps' && <AppsSection />}
      </div>
      <ActiveCallBanner />
      <SidebarFooter />
      <CreateRoomSheet creation={creation} />
    </aside>
  );
}
