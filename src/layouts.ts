import type { ComponentType } from 'react';
import { loadEventChannel } from './core/session/browserSurroundings';
import type { Layout } from './core/session/layoutChoice';
import { compact, type LayoutPolicy, wide } from './core/session/policy';
import type { MobileAppProps } from './mobile/MobileApp';

/** Behind both sign-in forms lie the compact screens, and their rules with them. */
export const policies: Record<Layout, LayoutPolicy> = { compact, wide: { ...compact, account: wide.account } };

const signIns: Record<Layout, () => Promise<MobileAppProps['SignIn']>> = {
  compact: async () => (await import('./auth/AuthScreen')).AuthScreen,
  wide: async () => (await import('./auth/LoginView')).LoginView,
};

/** A layout with its screens, which are fetched only when it is chosen. */
export interface LoadedLayout extends MobileAppProps {
  layout: Layout;
  Screens: ComponentType<MobileAppProps>;
}

/** What somebody who is signed in needs on top: the sign-in form works without it. */
export function loadSignedIn(): Promise<unknown> {
  const background = import('./settings/chatBackground/chatBackground').then(({ initDeviceChatBg }) => {
    void initDeviceChatBg(); // reads the picture meanwhile
  });
  return Promise.all([import('./mobile/Messenger'), loadEventChannel(), background]);
}

export async function loadLayout(layout: Layout): Promise<LoadedLayout> {
  const [{ default: Screens }, SignIn] = await Promise.all([import('./mobile/MobileApp'), signIns[layout]()]);
  return { layout, Screens, SignIn };
}
