import { browserStorage } from '../../../core/native/storage';
import { flag, storedValue } from '../../../core/tools/storedValue';
import { wait } from '../../../core/tools/wait';
import { chosenDevices } from '../../../devices/chosenDevices';
import { exactDevice, stopTracks } from '../../../devices/openDevices';
import { callAudioProvider, type MicPipeline } from './callAudioProvider';

/** A slow download or start of the noise suppression doesn't hold up the person. */
const READY_TIMEOUT_MS = 350;

/** The voice as it is recorded. */
export interface NoteMicrophone {
  track: MediaStreamTrack;
  setNoiseSuppression(on: boolean): void;
  release(): void;
}

/** The microphone chosen in the settings, as plain as the cleaning behind it wants it. */
export function microphoneConstraints(): MediaTrackConstraints {
  return { ...plainMicrophone, sampleRate: 48_000, channelCount: 1, ...exactDevice(chosenDevices.load('inputId')) };
}

/** Any microphone: the chosen one may be unplugged. */
export const plainMicrophone = {
  echoCancellation: false,
  noiseSuppression: false,
  autoGainControl: true,
} satisfies MediaTrackConstraints;

/** Calls have a choice of their own. */
export const noteNoiseSuppression = storedValue({
  storage: browserStorage,
  key: 'qel_voice_note_ns',
  form: flag,
  otherwise: true,
});

/** Cleans the sound where calls lend the means, and records the microphone itself where they don't. */
export async function prepareMicrophone(raw: MediaStream): Promise<NoteMicrophone> {
  const [track] = raw.getAudioTracks();
  if (!track) throw new Error('No microphone');
  const noiseSuppression = noteNoiseSuppression.load();

  try {
    const pipeline = await openPipeline(raw, noiseSuppression);
    if (pipeline?.track) {
      return {
        track: pipeline.track,
        setNoiseSuppression: (on) => void pipeline.setNoiseSuppression(on),
        release: () => {
          pipeline.destroy();
          stopTracks(raw);
        },
      };
    }
  } catch (reason) {
    console.warn('[Recorder] Studio audio pipeline fallback to raw mic:', reason);
  }

  const setNoiseSuppression = (on: boolean) =>
    void track.applyConstraints({ ...track.getConstraints(), noiseSuppression: on }).catch(() => undefined);
  if (noiseSuppression) setNoiseSuppression(true);
  return { track, setNoiseSuppression, release: () => stopTracks(raw) };
}

/** One time limit covers both fetching the pipeline and its start. A pipeline that arrives later is not used. */
async function openPipeline(raw: MediaStream, noiseSuppression: boolean): Promise<MicPipeline | undefined> {
  const timeout = wait(READY_TIMEOUT_MS).then(() => undefined);
  const pending = Promise.resolve(callAudioProvider()?.createMicPipeline(raw, { noiseSuppression }));
  const pipeline = await Promise.race([pending, timeout]);
  if (pipeline) await Promise.race([pipeline.ready, timeout]);
  else pending.then((late) => late?.destroy()).catch(() => undefined);
  return pipeline;
}
