import type { VoiceBotSpeech } from '../../../../protocol/bots/voiceBot';
import { CallContext } from '../../../calls/manager/sound/callContext';
import { clamp } from '../../../core/tools/clamp';
import { Clip, type ClipOutput } from './clip';
import { type ClipServer, fetchClip } from './fetchClip';
import { speakWithBrowserTts } from './synthesiser';

/** The room's echo and the output's delay outlast the speech itself. */
const ECHO_TAIL_MS = 750;
const MAX_VOLUME = 2;

export interface SpeechPlayerOptions {
  deafened: boolean;
  /** A factor, 0 to 2. */
  volume: number;
  /** An output device's id, "default", or a route of the Android shell. */
  sinkId: string;
}

/** One speech, from its announcement to its end. */
interface Playing {
  speech: VoiceBotSpeech;
  onEnded: ((speechId: string) => void) | undefined;
  download: AbortController;
  clip?: Clip;
  /** Set while the synthesiser speaks. */
  cancelSpeaking?: () => void;
}

/** Makes the bot audible on this device: its clip, or its text in the platform's voice when there is no clip to play. */
export class VoiceBotAudioPlayer {
  readonly #server: ClipServer;
  /** For volumes above 100 %: opened on first need and kept between clips. */
  readonly #boostContext = new CallContext();
  #output: ClipOutput = { deafened: false, volume: 1, sinkId: 'default' };
  #playing: Playing | null = null;
  #guardedUntil = 0;

  constructor(server: ClipServer) {
    this.#server = server;
  }

  get isPlaying(): boolean {
    return this.#playing !== null;
  }

  /** Also for the speech under way, as far as the platform allows: a synthesised one keeps its volume. */
  setOptions({ deafened, volume, sinkId }: SpeechPlayerOptions): void {
    this.#output = {
      deafened,
      volume: Number.isFinite(volume) ? clamp(volume, 0, MAX_VOLUME) : 1,
      sinkId: sinkId || 'default',
    };
    this.#playing?.clip?.setOutput(this.#output);
    // No end is reported: the server could take it for the end of the speech for everybody in the call.
    if (deafened && this.#playing?.cancelSpeaking) this.stop();
  }

  /** The microphone may be hearing the bot. */
  isEchoGuarded(): boolean {
    return this.isPlaying || performance.now() < this.#guardedUntil;
  }

  /** Takes the place of the speech under way. `onEnded` is called once, and never for a speech that was stopped. */
  async play(speech: VoiceBotSpeech, onEnded?: (speechId: string) => void): Promise<void> {
    this.stop();
    if (this.#output.deafened) return;
    const playing: Playing = { speech, onEnded, download: new AbortController() };
    this.#playing = playing;
    if (speech.fallbackClientTts || !speech.audioUrl) return this.#speak(playing);

    try {
      const sound = await fetchClip(this.#server, speech.audioUrl, playing.download.signal);
      if (this.#playing !== playing) return;
      playing.clip = new Clip(sound, {
        getContext: () => this.#boostContext.get(),
        onEnded: () => this.#finish(playing),
        onError: () => this.#speak(playing),
      });
      await playing.clip.play(this.#output);
    } catch {
      this.#speak(playing);
    }
  }

  /** `immediate` leaves no tail of the echo guard. */
  stop(immediate = false): void {
    const playing = this.#playing;
    if (!playing) return;
    this.#playing = null;
    this.#guardedUntil = immediate ? 0 : performance.now() + ECHO_TAIL_MS;
    playing.download.abort();
    playing.clip?.close();
    playing.cancelSpeaking?.();
  }

  /** The last call. */
  destroy(): void {
    this.stop(true);
    this.#boostContext.close().catch(() => undefined);
  }

  #speak(playing: Playing): void {
    // A broken clip fails twice: with an error event and with a refused start.
    if (this.#playing !== playing || playing.cancelSpeaking) return;
    playing.clip?.close();
    playing.clip = undefined;
    const { deafened, volume } = this.#output;
    const cancel = deafened ? null : speakWithBrowserTts(playing.speech, volume, () => this.#finish(playing));
    if (cancel) playing.cancelSpeaking = cancel;
    else this.#finish(playing);
  }

  #finish(playing: Playing): void {
    if (this.#playing !== playing) return;
    this.stop();
    playing.onEnded?.(playing.speech.speechId);
  }
}
