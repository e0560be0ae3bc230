import { saveFile } from '../../core/native/saveFile';
import { isNative } from '../../core/native/shell';
import { browserSession } from '../../core/session/browserSession';
import { wide } from '../../core/session/policy';
import { registerCallAids } from '../../widgets/recorder/callAids';
import { audioPreferences } from '../preferences';
import { compactCalls, wideCalls } from './callPolicy';
import { CallSession } from './callSession';
import { createShellCall } from './shellCall';

const URL_LIFETIME_MS = 30_000;

const loadMachinery = () => import('./machinery');

/** The page's one call. It outlives screens and layouts. */
export const voice = new CallSession(browserSession, {
  preferences: audioPreferences,
  getPolicy: () => (browserSession.getPolicy() === wide ? wideCalls : compactCalls),
  loadManager: async () => {
    const { WebRtcVoiceManager, createStudioMicPipeline } = await loadMachinery();
    return (config) => new WebRtcVoiceManager({ ...config, createMicrophonePipeline: createStudioMicPipeline });
  },
  shell: isNative ? createShellCall() : null,
  saveFile: async (file, name) => {
    const url = URL.createObjectURL(file);
    try {
      return await saveFile(url, name);
    } finally {
      // The browser may still be reading it.
      setTimeout(() => URL.revokeObjectURL(url), URL_LIFETIME_MS);
    }
  },
});

registerCallAids({
  createMicPipeline: async (raw, options) => (await loadMachinery()).createStudioMicPipeline(raw, options),
  muteCalls: () => voice.hush(),
});

/** Several megabytes, fetched while nothing else goes on: so the first call begins at once, and with clean sound. */
export async function prepareCalls(): Promise<void> {
  const { prepareNoiseSuppression } = await loadMachinery();
  prepareNoiseSuppression();
}
