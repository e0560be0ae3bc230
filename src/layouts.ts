import type { ComponentType } from 'react';
import { loadEventChannel } from './core/session/browserSurroundings';
import type { Layout } from './core/session/layoutChoice';
import { compact, type LayoutPolicy, wide } from './core/session/policy';

export const policies: Record<Layout, LayoutPolicy> = { compact, wide };

const frames: Record<Layout, () => Promise<{ default: ComponentType }>> = {
  compact: () => import('./mobile/MobileApp'),
  wide: () => import('./desktop/App'),
};

/** A layout with its screens, which are fetched only when it is chosen. */
export interface LoadedLayout {
  layout: Layout;
  Screens: ComponentType;
}

/** What somebody who is signed in needs on top: the sign-in form works without it. */
export function loadSignedIn(): Promise<unknown> {
  const background = import('./settings/chatBackground/chatBackground').then(({ initDeviceChatBg }) => {
    void initDeviceChatBg(); // reads the picture meanwhile
  });
  return Promise.all([import('./auth/Home'), loadEventChannel(), background]);
}

export async function loadLayout(layout: Layout): Promise<LoadedLayout> {
  return { layout, Screens: (await frames[layout]()).default };
}
