/*
 * Drives one listener from three inputs: the engine to use, the microphone stream and whether the
 * bot may be interrupted. The owner calls follow after any change, and it works out whether to
 * stop, start or merely update the listener. Levels flow back into the meter store, while the
 * other events go straight to the callbacks given at construction.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { TextStorage } from '../../../core/platform';
import type { StoredValue } from '../../../core/tools/storedValue';
import { clampSensitivity, storedSensitivity } from '../listener/sensitivity';
import type { VoiceBotListener, VoiceBotListenerOptions } from '../listener/VoiceBotListener';
import type { ListeningEngine } from './botState';

/**
 * Picking the public members drops the class's private ones, so a plain object can take the
 * listener's place.
 */
export type Listener = Pick<VoiceBotListener, keyof VoiceBotListener>;
type HearingCallbacks = Pick<
  VoiceBotListenerOptions,
  'isEchoGuarded' | 'onUtterance' | 'onBargeIn' | 'onRecordingChange' | 'onError'
>;

/** Keeps the listener in step with the call's microphone, and holds its meter and sensitivity. */
export class BotHearing {
  /** Changes nine times a second: only for whoever draws it. */
  readonly meter = createStore(() => ({ micLevel: 0, isSpeaking: false }));
  readonly vadSensitivity: StoreApi<number>;
  readonly #listener: Listener;
  readonly #storedSensitivity: StoredValue<number>;
  readonly #callbacks: HearingCallbacks;
  #engine: ListeningEngine = 'idle';
  #stream: MediaStream | null = null;

  constructor(listener: Listener, storage: TextStorage, callbacks: HearingCallbacks) {
    this.#listener = listener;
    this.#storedSensitivity = storedSensitivity(storage);
    this.#callbacks = callbacks;
    this.vadSensitivity = createStore(() => this.#storedSensitivity.load());
  }

  /** Restarts only for another engine, so a phrase under way survives every other change of the call. */
  follow(engine: ListeningEngine, stream: MediaStream | null, bargeIn: boolean): void {
    // Must be compared before #stream is overwritten below.
    const isSameStream = stream === this.#stream;
    // Also covers the change to 'idle', after which nothing is started.
    if (engine !== this.#engine) this.#listener.stop();
    this.#engine = engine;
    this.#stream = stream;
    if (engine === 'idle') return;

    // Still running means the engine is the same, so a new stream is swapped in without a restart.
    if (this.#listener.running) {
      this.#listener.updateConfig({ bargeIn });
      if (!isSameStream) this.#listener.rebindStream(stream);
      return;
    }
    // Reached after a change of engine, and also when the listener isn't running although the
    // engine stayed the same.
    this.#listener.start({
      ...this.#callbacks,
      stream,
      mode: engine,
      bargeIn,
      vadSensitivity: this.vadSensitivity.getState(),
      onMicLevelChange: (micLevel, isSpeaking) => this.meter.setState({ micLevel, isSpeaking }),
    });
  }

  setVadSensitivity(value: number): void {
    // Zero is passed on as NaN, so clampSensitivity treats both alike.
    const vadSensitivity = clampSensitivity(value || Number.NaN);
    // The state is a bare number, so it is replaced and not merged.
    this.vadSensitivity.setState(vadSensitivity, true);
    this.#listener.updateConfig({ vadSensitivity });
    this.#storedSensitivity.save(vadSensitivity);
  }
}
