import type { ComponentType } from 'react';
import type { Layout } from './core/layoutChoice';
import { loadConnections } from './core/session/browserEnvironment';
import { compact, type LayoutPolicy, wide } from './core/session/layoutPolicy';
import { App, wideMessenger } from './desktop/App';
import { compactMessenger, MobileApp } from './mobile/MobileApp';

interface LayoutParts {
  policy: LayoutPolicy;
  /** Comes with the page, with its sign-in form: both are small, and a form that waits for a second request is felt. */
  Root: ComponentType;
  loadScreens(): Promise<unknown>;
}

export const layouts: Record<Layout, LayoutParts> = {
  compact: { policy: compact, Root: MobileApp, loadScreens: compactMessenger.load },
  wide: { policy: wide, Root: App, loadScreens: wideMessenger.load },
};

/** What somebody who is signed in needs on top: the sign-in form works without it. */
export function loadSignedIn(layout: Layout): Promise<unknown> {
  const background = import('./settings/chatBackground/chatBackground').then(({ initDeviceChatBg }) => {
    void initDeviceChatBg(); // reads the picture meanwhile
  });
  return Promise.all([layouts[layout].loadScreens(), loadConnections(), background]);
}
