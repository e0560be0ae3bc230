/** All that the layouts import of the voice bot. The rest is loaded when a call has one, or its panel is opened. */

import { callStore } from '../../calls/session/callState';
import { browserSession } from '../../core/session/assembly/browserSession';
import { lazyComponent, useLazyComponent } from '../../widgets/kit/lazyComponent';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { findBot, loadWhenBotJoins } from './session/botPresence';

const panel = lazyComponent(async () => (await import('./screens/CallBotPanel')).CallBotPanel);

/** Lets everybody in a call hear its bot without opening anything. The returned function stops watching. */
export function watchForVoiceBot(): () => void {
  // Browsers have no voices until some time after they are first asked, and a greeting doesn't wait for them.
  const stopAsking = callStore.subscribe(({ roomId }, before) => {
    if (roomId && !before.roomId) globalThis.speechSynthesis?.getVoices();
  });
  const stopLoading = loadWhenBotJoins(
    browserSession,
    callStore,
    async () => (await import('./session/voiceBot')).voiceBot,
  );
  return () => {
    stopAsking();
    stopLoading();
  };
}

export function useHasVoiceBot(roomId: string | null): boolean {
  return useSessionState((state) => findBot(state, roomId) !== undefined);
}

/** The panel's component while it is open and loaded, else null. */
export function useVoiceBotPanel(isOpen: boolean, onClose: () => void) {
  return useLazyComponent(panel, isOpen, onClose);
}
