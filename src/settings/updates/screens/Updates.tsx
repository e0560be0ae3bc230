import { useEffect, useSyncExternalStore } from 'react';
import { AppUpdatePromptModal } from './AppUpdatePromptModal';
import { useUpdater } from './useUpdater';

/** Runs the scheduled checks and shows their prompt. The root mounts it once, above both layouts. */
export function Updates() {
  const updater = useUpdater();
  const isFullscreen = useSyncExternalStore(onFullscreenChange, () => Boolean(document.fullscreenElement));
  useEffect(() => updater.start(), [updater]);

  // Behind a video that fills the screen, the prompt would be invisible and still hold the keys and the back button.
  return isFullscreen ? null : <AppUpdatePromptModal />;
}

function onFullscreenChange(listener: () => void): () => void {
  document.addEventListener('fullscreenchange', listener);
  return () => document.removeEventListener('fullscreenchange', listener);
}
