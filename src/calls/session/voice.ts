import { onNativeCallHangup } from '../../core/native/callAudio';
import { saveFile } from '../../core/native/saveFile';
import { isNativeScreenShareSupported } from '../../core/native/screenShare';
import { isNative } from '../../core/native/shell';
import { browserSession } from '../../core/session/browserSession';
import { registerCallAids } from '../../widgets/messages/recorder/callAids';
import { showNotice } from '../../widgets/notices/notices';
import { audioPreferences } from '../preferences';
import { compactCalls, wideCalls } from './callPolicy';
import { callStore } from './callState';
import { createShellCall } from './shellCall';
import { VoiceEngine } from './VoiceEngine';

const POLICIES = { compact: compactCalls, wide: wideCalls };
const URL_LIFETIME_MS = 30_000;

const loadMachinery = () => import('./machinery');

/** The page's one call. It outlives screens and layouts. */
export const voice = new VoiceEngine(browserSession, {
  store: callStore,
  preferences: audioPreferences,
  getPolicy: () => POLICIES[browserSession.getPolicy().layout],
  loadManager: async () => {
    const { WebRtcVoiceManager, createStudioMicPipeline, acquireNativeScreenStream } = await loadMachinery();
    return (config) =>
      new WebRtcVoiceManager({
        ...config,
        createMicrophonePipeline: createStudioMicPipeline,
        acquireScreenStream: isNativeScreenShareSupported() ? acquireNativeScreenStream : undefined,
      });
  },
  shell: isNative ? createShellCall() : null,
  showNotice,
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

onNativeCallHangup(() => voice.leave());

registerCallAids({
  createMicPipeline: async (raw, options) => (await loadMachinery()).createStudioMicPipeline(raw, options),
  muteCalls: () => voice.muteTemporarily(),
});

/** Until then the screens have what they need first. */
const PREPARE_AFTER_MS = 3000;

/** Fetches several megabytes, so that the first call begins at once and with clean sound. The returned function cancels it. */
export function prepareCalls(): () => void {
  const prepare = async () => {
    const { prepareNoiseSuppression } = await loadMachinery();
    await prepareNoiseSuppression();
  };
  // Without a network the first call tries again.
  const timer = setTimeout(() => void prepare().catch(() => undefined), PREPARE_AFTER_MS);
  return () => clearTimeout(timer);
}
