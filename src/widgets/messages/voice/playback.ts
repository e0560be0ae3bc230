import { createStore } from 'zustand/vanilla';
import { createLatest } from '../../../core/tools/latest';
import { applySavedAudioOutput, onOutputChange } from '../../../devices/audioOutput';
import type { Earpiece, OpenEarpiece } from './earpiece';
import { makeSeekable } from './makeSeekable';
import { announceMedia, onMediaEvent } from './mediaEvents';
import { afterPlaybackEvent, type Place, type PlaybackCommand, type PlaybackEvent } from './playbackMachine';
import { playbackRate } from './playbackRate';

export interface PlaybackState {
  place: Place;
  time: number;
  /** In seconds; 0 while nobody knows it. */
  length: number;
  /** The element can't play its file. The next start loads it again. */
  failed: boolean;
}

export const CANNOT_PLAY_TEXT = 'Не удалось воспроизвести';

export interface PlaybackOptions {
  /** Preferred to the element's own: recordings name no length in their header, or a wrong one. */
  length?: number;
  /** The output device; without it the one chosen in the settings. */
  sinkId?: string;
  /** Always at natural speed: the preview of one's own recording. */
  isPreview?: boolean;
  openEarpiece?: OpenEarpiece;
  /** Somebody started it. It doesn't run when the sound merely changes its place. */
  onStart?: () => void;
  /** After a start, once some of it has really played. */
  onHeard?: () => void;
  onEnded?: (wasEarpiece: boolean) => void;
}

/** A start this close to the end begins anew. */
const END_SECONDS = 0.15;

let instances = 0;

function createMediaInstanceId(): string {
  instances += 1;
  return `qel-media-${instances}`;
}

/** Tells when the time has moved by playing, not by a seek. `element.played` won't do: it counts failed seeks too. */
function onProgress(element: HTMLMediaElement, listener: () => void, signal: AbortSignal): void {
  let from = Number.POSITIVE_INFINITY;
  const remember = () => {
    from = element.currentTime;
  };
  const check = () => {
    const isRunning = !element.paused && !element.error && element.readyState >= element.HAVE_FUTURE_DATA;
    if (isRunning && element.currentTime > from) listener();
  };
  element.addEventListener('playing', remember, { signal });
  element.addEventListener('seeking', remember, { signal });
  element.addEventListener('timeupdate', check, { signal });
}

/** One note that can be played, in whichever element it lies. It keeps the rules of all media. */
export class Playback {
  readonly id = createMediaInstanceId();
  readonly store = createStore<PlaybackState>(() => ({ place: 'paused', time: 0, length: 0, failed: false }));
  private element: HTMLMediaElement | null = null;
  private earpiece: Earpiece | null = null;
  private readonly earRequests = createLatest();
  private isHeardPending = false;
  private options: PlaybackOptions = {};

  configure(options: PlaybackOptions): void {
    const { sinkId } = this.options;
    this.options = options;
    if (this.element && options.sinkId !== sinkId) applySavedAudioOutput(this.element, options.sinkId);
    this.readLength();
  }

  /** For the element's `ref`. */
  readonly attach = (element: HTMLMediaElement | null): (() => void) | undefined => {
    if (!element) return;
    const listening = new AbortController();
    const { signal } = listening;
    const on = (name: keyof HTMLMediaElementEventMap, listener: () => void) =>
      element.addEventListener(name, listener, { signal });

    this.element = element;
    // These events come late: what the element does now counts.
    on('play', () => !element.paused && this.send({ kind: 'plays' }));
    on('pause', () => element.paused && !element.ended && this.send({ kind: 'stops' }));
    on('emptied', () => {
      this.store.setState({ failed: false });
      if (element.paused) this.send({ kind: 'stops' });
    });
    on('ended', () => this.send({ kind: 'ends' }));
    on('timeupdate', () => this.store.getState().place !== 'at-ear' && this.showTime(element.currentTime));
    onProgress(element, () => this.reportHeard(), signal);
    on('durationchange', () => this.readLength());
    // Without it, the note plays from its start all the same.
    on('loadedmetadata', () => makeSeekable(element, () => this.store.getState().time).catch(() => undefined));
    on('error', () => {
      console.warn('[VoiceNotePlayer] audio tag error:', element.error?.message);
      element.pause(); // it doesn't by itself
      this.store.setState({ failed: true });
      this.send({ kind: 'stops' });
    });

    onMediaEvent('qel:media-play', (id) => id !== this.id && this.send({ kind: 'interrupt' }), signal);
    onOutputChange((outputId) => applySavedAudioOutput(element, outputId), signal);
    onMediaEvent('qel:playback-rate-changed', () => this.applyRate(), signal);
    applySavedAudioOutput(element, this.options.sinkId);
    this.applyRate();

    return () => {
      listening.abort();
      this.send({ kind: 'interrupt' });
      this.earpiece?.release();
      this.earpiece = null;
      this.element = null;
    };
  };

  get isPlaying(): boolean {
    return this.store.getState().place !== 'paused';
  }

  /** More exact than the time in the store, which follows a few times a second. */
  get position(): number {
    return this.element?.currentTime ?? 0;
  }

  play(): void {
    const { element, options } = this;
    if (!element?.src || this.isPlaying) return;
    // After an error the element accepts a start, but stays silent until it loads again.
    if (element.error) element.load();
    const { length } = this.store.getState();
    if (length > 0 && element.currentTime >= length - END_SECONDS) this.seek(0);
    this.earpiece ??= options.openEarpiece?.(this.id, this.earpieceListener) ?? null;
    applySavedAudioOutput(element, options.sinkId);
    announceMedia('qel:media-play', this.id);
    options.onStart?.();
    this.resume();
  }

  pause(): void {
    this.send({ kind: 'interrupt' });
  }

  toggle(): void {
    if (this.isPlaying) this.pause();
    else this.play();
  }

  /** From the beginning, also when it plays already. */
  restart(): void {
    this.pause();
    this.seek(0);
    this.play();
  }

  stop(): void {
    this.pause();
    this.seek(0);
  }

  seek(seconds: number): void {
    if (!this.element || !Number.isFinite(seconds)) return;
    this.element.currentTime = Math.max(0, seconds);
    this.showTime(Math.max(0, seconds));
  }

  /** Goes on with a sound that somebody else began: nobody is told to be silent, nothing counts as started. */
  resume(): void {
    this.isHeardPending = true;
    this.element?.play().catch((error: Error) => {
      // It was paused or replaced before it began.
      if (error.name === 'AbortError') return;
      console.warn('[VoiceNotePlayer] play error:', error.message);
      this.send({ kind: 'stops' });
    });
    this.send({ kind: 'plays' });
  }

  private readonly earpieceListener = {
    onEvent: (event: PlaybackEvent) => this.send(event),
    onProgress: (seconds: number) => {
      if (this.store.getState().place === 'at-ear') this.showTime(seconds);
    },
  };

  private send(event: PlaybackEvent): void {
    const wasPlaying = this.isPlaying;
    const { place, commands } = afterPlaybackEvent(this.store.getState().place, event);
    this.store.setState({ place });
    if (this.isPlaying !== wasPlaying) this.earpiece?.watch(!wasPlaying);
    for (const command of commands) this.run(command);
  }

  private run(command: PlaybackCommand): void {
    if (command.do === 'play') this.resume();
    if (command.do === 'pause') this.element?.pause();
    if (command.do === 'seek') this.seek(command.seconds);
    if (command.do === 'go-to-ear') void this.goToEar();
    if (command.do === 'leave-ear') void this.leaveEar();
    if (command.do === 'finish') {
      this.reportHeard(); // a very short note can end before its first progress
      this.seek(0);
      this.options.onEnded?.(command.wasEarpiece);
    }
  }

  private async goToEar(): Promise<void> {
    const { element, earpiece } = this;
    if (!element || !earpiece) return;
    // Meanwhile the phone may be taken away, and even come back.
    const { isLatest } = this.earRequests.begin();
    const isWanted = () => isLatest() && this.store.getState().place === 'to-ear';
    const rate = playbackRate.getState();
    const started = await earpiece.play({ url: element.src, seconds: element.currentTime, rate, isWanted });
    if (started) this.reportHeard();
    if (isWanted()) this.send({ kind: started ? 'ear-plays' : 'ear-fails' });
    else if (started) void earpiece.stop();
  }

  private async leaveEar(): Promise<void> {
    const reached = await this.earpiece?.stop();
    if (reached && !this.isPlaying) this.seek(reached);
  }

  private reportHeard(): void {
    if (!this.isHeardPending) return;
    this.isHeardPending = false;
    this.options.onHeard?.();
  }

  private showTime(time: number): void {
    this.store.setState({ time });
  }

  private readLength(): void {
    const lengths = [this.options.length ?? 0, this.element?.duration ?? 0];
    const length = lengths.find((seconds) => seconds > 0 && Number.isFinite(seconds)) ?? 0;
    if (length !== this.store.getState().length) this.store.setState({ length });
  }

  private applyRate(): void {
    if (!this.element || this.options.isPreview) return;
    const rate = playbackRate.getState();
    // An element that loads another file falls back to its default.
    this.element.defaultPlaybackRate = rate;
    this.element.playbackRate = rate;
  }
}
