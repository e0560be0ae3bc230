import { AuthScreen } from './auth/AuthScreen';
import { LoginView } from './auth/LoginView';
import type { Layout } from './core/layoutChoice';
import { loadEventChannel } from './core/session/browserSurroundings';
import { compact, type LayoutPolicy, wide } from './core/session/policy';
import type { MobileAppProps } from './mobile/MobileApp';

/** Behind both sign-in forms lie the compact screens, and their rules with them. */
export const policies: Record<Layout, LayoutPolicy> = { compact, wide: { ...compact, account: wide.account } };

/** Both are small, and a form that waits for a second request is felt: they come with the page. */
export const signIns: Record<Layout, MobileAppProps['SignIn']> = { compact: AuthScreen, wide: LoginView };

/** What somebody who is signed in needs on top: the sign-in form works without it. */
export function loadSignedIn(): Promise<unknown> {
  const background = import('./settings/chatBackground/chatBackground').then(({ initDeviceChatBg }) => {
    void initDeviceChatBg(); // reads the picture meanwhile
  });
  return Promise.all([import('./mobile/Messenger'), loadEventChannel(), background]);
}
