/*
 * Builds the page's voice engine from the browser session and ties it to what surrounds a call:
 * the shell's hang-up, other media on the page and the recorder of voice messages. All of this
 * happens once, when the module is first imported. The WebRTC code comes later through loadBundle,
 * which calls, recordings and prepareCalls share.
 */
import { onNativeCallHangup } from '../../core/native/callAudio';
import { isNativeScreenShareSupported } from '../../core/native/screenShare';
import { isNative } from '../../core/native/shell';
import { browserSession } from '../../core/session/assembly/browserSession';
import { saveFile } from '../../core/transfer/saveFile';
import { chosenDevices } from '../../devices/chosenDevices';
import { registerCallAudioProvider } from '../../widgets/messages/recorder/callAudioProvider';
import { announceMedia, CALL_MEDIA_ID } from '../../widgets/messages/voice/mediaEvents';
import { showNotice } from '../../widgets/notices/notices';
import { audioPreferences } from '../audioPreferences';
import { compactCalls, wideCalls } from './callPolicy';
import { callStore } from './callState';
import { createShellCall } from './shellCall';
import { VoiceEngine } from './VoiceEngine';

const POLICIES = { compact: compactCalls, wide: wideCalls };

/**
 * The browser keeps a loaded module, so repeated calls give the same bundle without fetching it
 * again.
 */
const loadBundle = () => import('./callBundle');

/** The page's one call. It outlives screens and layouts. */
export const voice = new VoiceEngine(browserSession, {
  store: callStore,
  devices: chosenDevices,
  preferences: audioPreferences,
  // Read at each use, because the layout may change while the engine lives on.
  getPolicy: () => POLICIES[browserSession.getPolicy().layout],
  loadManager: async () => {
    const { WebRtcVoiceManager, createStudioMicPipeline, acquireNativeScreenStream } = await loadBundle();
    return (config) =>
      new WebRtcVoiceManager({
        ...config,
        createMicrophonePipeline: createStudioMicPipeline,
        acquireScreenStream: isNativeScreenShareSupported() ? acquireNativeScreenStream : undefined,
      });
  },
  shell: isNative ? createShellCall() : null,
  showNotice,
  saveFile,
});

// The store also reports changes within a call. Only entering a room, or moving to another, is
// announced; leaving is not.
voice.store.subscribe(({ roomId }, before) => {
  if (roomId && roomId !== before.roomId) announceMedia('qel:media-play', CALL_MEDIA_ID);
});

onNativeCallHangup(() => voice.leave());

registerCallAudioProvider({
  createMicPipeline: async (raw, options) => (await loadBundle()).createStudioMicPipeline(raw, options),
  muteCalls: () => voice.muteTemporarily(),
});

/** Until then the screens have what they need first. */
const PREPARE_AFTER_MS = 3000;

/** Fetches several megabytes, so that the first call begins at once and with clean sound. The returned function cancels it. */
export function prepareCalls(): () => void {
  // Imports the bundle first, since the preparation of noise suppression is part of it.
  const prepare = async () => {
    const { prepareNoiseSuppression } = await loadBundle();
    await prepareNoiseSuppression();
  };
  // Without a network the first call tries again.
  const timer = setTimeout(() => void prepare().catch(() => undefined), PREPARE_AFTER_MS);
  // Cancels only while the timer runs. A fetch that has begun goes on.
  return () => clearTimeout(timer);
}
