import { createStore } from 'zustand/vanilla';
import { clamp } from '../../core/tools/clamp';
import { wait } from '../../core/tools/wait';
import { applySavedAudioOutput } from '../../devices/audioOutput';
import { type ChosenDevices, chosenDevices } from '../../devices/chosenDevices';
import { watchLevel } from '../../devices/levelMeter';
import { stopTracks } from '../../devices/openDevices';
import { type AudioPreferences, audioPreferences } from '../audioPreferences';
import { createStudioMicPipeline, type StudioMicPipeline } from '../noise/studioMicPipeline';
import { explainMicrophoneFailure, openMicrophone, type TestPlace } from './openMicrophone';

/** The person hears the microphone itself until the noise suppression works. */
const READY_TIMEOUT_MS = 300;

export interface MicrophoneTestState {
  isOn: boolean;
  /** A sentence to show. It stays until the next start. */
  problem: string | null;
}

/** Lets people hear themselves as others will, with the choices of the audio settings, which it follows. */
export class MicrophoneTest {
  /** Two tests at once, in the settings and in the call view under them, would play the voice twice. */
  static #latest: MicrophoneTest | null = null;

  readonly store = createStore<MicrophoneTestState>(() => ({ isOn: false, problem: null }));
  /** From 0 to 100, many times a second: only for whoever draws it. */
  readonly level = createStore(() => 0);
  /** The end of a start releases all that it has opened, whatever it was waiting for. */
  #running = new AbortController();
  readonly #place: TestPlace;

  constructor(place: TestPlace) {
    this.#place = place;
  }

  /** Returns a sentence when it fails. */
  async start(): Promise<string | null> {
    MicrophoneTest.#latest?.stop();
    MicrophoneTest.#latest = this;
    this.clearProblem();
    this.#running = new AbortController();
    const { signal } = this.#running;
    try {
      await this.#open(signal);
      return null;
    } catch (error) {
      if (signal.aborted) return null;
      this.stop();
      const problem = explainMicrophoneFailure(error, this.#place);
      this.store.setState({ problem });
      return problem;
    }
  }

  stop(): void {
    this.#running.abort();
    this.level.setState(0, true);
    this.store.setState({ isOn: false });
  }

  clearProblem(): void {
    this.store.setState({ problem: null });
  }

  async #open(signal: AbortSignal): Promise<void> {
    const atEnd = (release: () => void) => signal.addEventListener('abort', release);
    const { inputId, outputId } = chosenDevices.getState();
    const player = new Audio();
    applySavedAudioOutput(player, outputId);
    setVolume(player, audioPreferences.getState());
    let pipeline: StudioMicPipeline | null = null;

    const followDevices = (now: ChosenDevices) => {
      if (now.inputId === inputId) applySavedAudioOutput(player, now.outputId);
      else void this.start();
    };
    const followPreferences = (now: AudioPreferences) => {
      setVolume(player, now);
      void pipeline?.setNoiseSuppression(now.noiseSuppression);
      pipeline?.setNoiseSuppressionLevel(now.noiseSuppressionLevel);
    };
    atEnd(chosenDevices.subscribe(followDevices));
    atEnd(audioPreferences.subscribe(followPreferences));

    const raw = await openMicrophone(inputId, signal);
    atEnd(() => stopTracks(raw));
    // Unplugged: the system may have another default one, else the new start says that it is gone.
    raw.getAudioTracks()[0]?.addEventListener('ended', () => void this.start(), { signal });

    pipeline = clean(raw);
    if (pipeline) {
      atEnd(pipeline.destroy);
      await Promise.race([pipeline.ready, wait(READY_TIMEOUT_MS)]);
      signal.throwIfAborted();
    }

    const stream = pipeline?.stream ?? raw;
    const [track] = stream.getAudioTracks();
    if (track) atEnd(watchLevel(track, (level) => this.level.setState(Math.round(level * 100), true)));
    player.srcObject = stream;
    atEnd(() => {
      player.pause();
      player.srcObject = null;
    });
    player.play().catch(() => undefined);
    this.store.setState({ isOn: true });
  }
}

/** Without the means for it people hear the microphone as it is. */
function clean(raw: MediaStream): StudioMicPipeline | null {
  try {
    return createStudioMicPipeline(raw, audioPreferences.getState());
  } catch (reason) {
    console.warn('[StudioMic] The microphone test goes without processing:', reason);
    return null;
  }
}

function setVolume(player: HTMLAudioElement, { volume }: AudioPreferences): void {
  player.volume = clamp(volume / 100, 0.05, 1);
}
