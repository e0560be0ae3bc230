import { systemClock } from '../../core/native/clock';
import { isRunning, reloadPage } from '../../core/runningWork';
import { browserSession } from '../../core/session/assembly/browserSession';
import { triggerBlobSave } from '../../core/transfer/saveFile';
import { showNotice } from '../../widgets/notices/notices';
import { createUpdater } from './createUpdater';
import { updatePolicies } from './updatePolicy';

const onWindowEvent = (name: string) => (listener: () => void) => {
  window.addEventListener(name, listener);
  return () => window.removeEventListener(name, listener);
};

/**
 * The page's one updater. Load it after the first screen, but don't wait until there is an update:
 * by then the server no longer has the files of this build.
 */
export const updater = createUpdater({
  server: browserSession.environment.server,
  clock: systemClock,
  getPolicy: () => updatePolicies[browserSession.getPolicy().layout],
  getUserId: () => browserSession.store.getState().user?.id ?? null,
  onUserChange: (listener) =>
    browserSession.store.subscribe((now, before) => {
      if (now.user?.id !== before.user?.id) listener();
    }),
  onWindowFocus: onWindowEvent('focus'),
  onMissingCode: onWindowEvent('vite:preloadError'),
  getRunningWork: () => (['call', 'unsent'] as const).find(isRunning) ?? null,
  showToast: showNotice,
  saveFile: triggerBlobSave,
  reloadPage,
});
