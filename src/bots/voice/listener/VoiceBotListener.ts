import { encodePcm16ToWavBlob } from '../../../core/tools/wav';
import { type CapturedBlock, CaptureGraph } from './captureGraph';
import { PhraseRecogniser } from './phraseRecogniser';
import { clampSensitivity, storedSensitivity } from './sensitivity';
import { isWorthSending, UtteranceBuffer } from './utteranceBuffer';
import {
  beginManually,
  type Detection,
  detectVoice,
  initialDetection,
  type Recording,
  resetDetection,
} from './voiceDetection';

const METER_INTERVAL_MS = 110;

/** Who recognises speech: the server from sound, or the platform, which gives text. */
export type ListeningMode = 'server' | 'browser';

/** The listener gives one of the two, never both. */
export interface VoiceBotUtterance {
  audioBlob?: Blob;
  clientTranscript?: string;
}

export interface VoiceBotListenerOptions {
  /** Borrowed from the call: its tracks are never stopped here. */
  stream: MediaStream | null;
  mode: ListeningMode;
  /** The person may talk over the bot. */
  bargeIn: boolean;
  vadSensitivity?: number;
  /** The microphone may be hearing the bot's own voice. */
  isEchoGuarded(): boolean;
  onUtterance(utterance: VoiceBotUtterance): void;
  onBargeIn(): void;
  onRecordingChange(isRecording: boolean): void;
  /** 0 to 100, about nine times a second. */
  onMicLevelChange?(level: number, isSpeaking: boolean): void;
  /** The bot can't hear this person: a sentence to show. */
  onError?(text: string): void;
}

export function hasLiveAudioTrack(stream: MediaStream | null | undefined): boolean {
  return stream?.getAudioTracks().some(({ readyState }) => readyState === 'live') ?? false;
}

/** Hears this device's microphone for the bot and hands over whole phrases. It sends nothing itself. */
export class VoiceBotListener {
  /** Null while stopped. */
  #options: VoiceBotListenerOptions | null = null;
  #stream: MediaStream | null = null;
  #capture: { graph: CaptureGraph; buffer: UtteranceBuffer } | null = null;
  #recogniser: PhraseRecogniser | null = null;
  #detection: Detection = initialDetection;
  #sensitivity = storedSensitivity().load();
  #bargeIn = true;
  #lastMeterEmitAt = Number.NEGATIVE_INFINITY;

  get running(): boolean {
    return this.#options !== null;
  }

  /** Stays stopped in "server" mode without a stream. */
  start(options: VoiceBotListenerOptions): void {
    this.stop();
    if (!options.stream && options.mode !== 'browser') return;
    this.#options = options;
    this.updateConfig(options);
    if (options.mode === 'browser') {
      this.#recogniser = PhraseRecogniser.start({
        isEchoGuarded: () => options.isEchoGuarded(),
        onPhrase: (clientTranscript) => options.onUtterance({ clientTranscript }),
        onError: (text) => options.onError?.(text),
      });
    }
    this.#startCapture(options.stream);
  }

  /** A phrase under way is dropped: nothing is handed over after muting. */
  stop(): void {
    const options = this.#options;
    if (!options) return;
    this.#options = null;
    this.#recogniser?.stop();
    this.#recogniser = null;
    this.#stopCapture(options);
    options.onMicLevelChange?.(0, false);
  }

  /** A plain boolean stands for `bargeIn`. */
  updateConfig(change: boolean | { bargeIn?: boolean; vadSensitivity?: number }): void {
    const { bargeIn, vadSensitivity = Number.NaN } = typeof change === 'boolean' ? { bargeIn: change } : change;
    this.#bargeIn = bargeIn ?? this.#bargeIn;
    this.#sensitivity = clampSensitivity(vadSensitivity, this.#sensitivity);
  }

  /** Follows the call to another microphone. A phrase under way is dropped. */
  rebindStream(stream: MediaStream | null): void {
    const options = this.#options;
    if (!options || (stream === this.#stream && this.#capture && hasLiveAudioTrack(stream))) return;
    this.#stopCapture(options);
    this.#startCapture(stream);
    if (!this.#capture) options.onMicLevelChange?.(0, false);
  }

  /** Push-to-talk. Gives whether a phrase is being recorded now. */
  startManualCapture(): boolean {
    const options = this.#options;
    if (!options || !this.#capture || !hasLiveAudioTrack(this.#stream)) return false;
    this.#capture.graph.wake();
    if (this.#bargeIn && options.isEchoGuarded()) options.onBargeIn();
    if (this.#capture && !this.#detection.recording) {
      this.#detection = beginManually(this.#detection, performance.now());
      options.onRecordingChange(true);
    }
    return this.#detection.recording !== null;
  }

  /** Also ends a phrase that began by voice. */
  stopManualCapture(): void {
    const { recording } = this.#detection;
    if (!recording) return;
    this.#detection = resetDetection(this.#detection);
    this.#finishUtterance({ ...recording, isManual: true });
  }

  #startCapture(stream: MediaStream | null): void {
    if (!this.#options) return;
    this.#stream = stream;
    if (!stream || !hasLiveAudioTrack(stream)) return;
    try {
      const graph = new CaptureGraph(stream, (block) => this.#hear(block));
      this.#capture = { graph, buffer: new UtteranceBuffer() };
    } catch (error) {
      console.warn('[VoiceBot] Failed to capture the microphone:', error);
      // The platform's recogniser opens the microphone itself: there, only the meter is missing.
      if (this.#options.mode === 'server') this.#options.onError?.('Не удалось подключить микрофон к боту');
    }
  }

  #stopCapture(options: VoiceBotListenerOptions): void {
    const wasRecording = this.#detection.recording !== null;
    this.#capture?.graph.close();
    this.#capture = null;
    this.#stream = null;
    this.#detection = resetDetection(this.#detection);
    if (wasRecording) options.onRecordingChange(false);
  }

  #hear({ pcm, level, durationMs }: CapturedBlock): void {
    const options = this.#options;
    if (!options || !this.#capture) return;
    const now = performance.now();
    if (this.#detection.recording) this.#capture.buffer.record(pcm);
    else this.#capture.buffer.pushPreRoll(pcm);

    const { state, isSpeaking, event } = detectVoice(
      this.#detection,
      { level, now, durationMs, isEchoGuarded: options.isEchoGuarded() },
      { sensitivity: this.#sensitivity, bargeIn: this.#bargeIn, startsByVoice: options.mode === 'server' },
    );
    this.#detection = state;

    if (now - this.#lastMeterEmitAt >= METER_INTERVAL_MS) {
      this.#lastMeterEmitAt = now;
      options.onMicLevelChange?.(Math.round(level), isSpeaking);
    }
    if (event?.kind === 'bargeIn') options.onBargeIn();
    if (event?.kind === 'finish') this.#finishUtterance(event.recording);
    // A callback may have stopped the listener meanwhile.
    else if (event && this.#detection.recording) options.onRecordingChange(true);
  }

  #finishUtterance(recording: Recording): void {
    const options = this.#options;
    if (!options || !this.#capture) return;
    const chunks = this.#capture.buffer.take();
    const { sampleRate } = this.#capture.graph;
    options.onRecordingChange(false);
    if (isWorthSending(chunks, recording)) options.onUtterance({ audioBlob: encodePcm16ToWavBlob(chunks, sampleRate) });
  }
}
