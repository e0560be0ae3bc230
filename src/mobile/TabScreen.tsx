/*
 * Maps the active tab to its screen and renders that one. The role check sits in useActiveTab, so
 * whoever uses the hook gets the same answer.
 */
import type { ComponentType } from 'react';
import { useSessionState } from '../widgets/session/SessionProvider';
import { AppsTab } from './apps/AppsTab';
import { CallsScreen } from './calls/CallsScreen';
import { ChatsScreen } from './chats/ChatsScreen';
import { DevTab } from './dev/DevTab';
import { useNavigation } from './frame';
import { FriendsScreen } from './friends/FriendsScreen';
import type { Tab } from './navigation';
import { ProfileScreen } from './profile/ProfileScreen';

/**
 * The Record type makes the compiler demand a screen for each Tab.
 */
const screens: Record<Tab, ComponentType> = {
  chats: ChatsScreen,
  friends: FriendsScreen,
  calls: CallsScreen,
  apps: AppsTab,
  dev: DevTab,
  profile: ProfileScreen,
};

/** The tab to show: that for developers goes with the role. */
export function useActiveTab(): Tab {
  const isDev = useSessionState(({ user }) => user?.isDev === true);
  const activeTab = useNavigation((state) => state.activeTab);
  // Only the answer changes, not the stored tab: if the role arrives later, 'dev' shows without
  // another press.
  return activeTab === 'dev' && !isDev ? 'chats' : activeTab;
}

export function TabScreen() {
  // Another tab means another component type, so React unmounts the former screen along with its
  // local state.
  const Screen = screens[useActiveTab()];
  return <Screen />;
}
