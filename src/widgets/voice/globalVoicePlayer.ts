import { useSyncExternalStore } from 'react';
import { createStore } from 'zustand/vanilla';
import type { FileLease } from '../../core/session/files';
import type { Session } from '../../core/session/session';
import { onMediaEvent } from './mediaEvents';
import { Playback } from './playback';
import { createVoiceQueues, type VoiceNoteTrack } from './voiceQueue';

export interface GlobalVoicePlayerState {
  track: VoiceNoteTrack | null;
  playing: boolean;
  currentTime: number;
  duration: number;
  /** It sounds in the phone's earpiece. */
  earpieceMode: boolean;
}

const SILENCE: GlobalVoicePlayerState = {
  track: null,
  playing: false,
  currentTime: 0,
  duration: 0,
  earpieceMode: false,
};

/**
 * Keeps voice notes playing while people walk through the app. It shows and commands the player of a message
 * as long as that one is on the screen. When it leaves while it plays, the note goes on here from the same
 * place, and after it the notes of its list.
 */
export class GlobalVoicePlayerController {
  private readonly store = createStore<GlobalVoicePlayerState>(() => SILENCE);
  private readonly queues = createVoiceQueues();
  private readonly own = new Playback();
  private ownElement: HTMLAudioElement | null = null;
  /** Whose sound the state tells of. None while the own player waits for its file. */
  private source: Playback | null = null;
  private leaveSource = () => {};
  /** The file of the shown note. */
  private file: { trackId: string; lease: Promise<FileLease> } | null = null;
  /** Counts what the own player was asked to play: a file that comes later than the next wish is not played. */
  private wishes = 0;
  private session: Session | null = null;
  private leaveSession = () => {};

  constructor() {
    // Whoever starts something else while the next note is on its way no longer waits for that note.
    onMediaEvent('qel:media-play', () => !this.source && this.giveUp());
  }

  readonly getState = (): GlobalVoicePlayerState => this.store.getState();
  readonly subscribe = (listener: () => void): (() => void) => this.store.subscribe(listener);

  /** Notes belong to whoever is signed in: they end with the session. */
  liveWith(session: Session): void {
    if (this.session === session) return;
    this.leaveSession();
    this.session = session;
    this.leaveSession = session.registerAbility({
      onEnd: () => {
        this.stop();
        this.queues.clear();
      },
    });
  }

  setQueue(playbackContext: string, tracks: VoiceNoteTrack[]): void {
    this.queues.set(playbackContext, tracks);
  }

  /** The player of a message plays, or tells something new about the note that is shown already. */
  syncFromInlinePlayer(track: VoiceNoteTrack, playback: Playback): void {
    this.store.setState({ track });
    void this.openFile(track);
    if (this.source === playback) return;
    this.wishes += 1;
    this.own.pause();
    this.follow(playback);
  }

  /** The player of a message is about to disappear. At the ear a note ends up paused: it won't go on aloud by itself. */
  handoffOnInlineUnmount(playback: Playback): void {
    if (this.source !== playback) return;
    const { place, time } = playback.store.getState();
    if (place === 'playing') void this.playOwn(playback.position, 'goes on');
    else void this.playOwn(time, 'rests');
  }

  togglePlayPause(): void {
    const { track, playing, currentTime } = this.getState();
    if (this.source) this.source.toggle();
    else if (playing) this.giveUp();
    else if (track) void this.playOwn(currentTime, 'starts');
  }

  seek(seconds: number): void {
    const { duration } = this.getState();
    this.source?.seek(duration > 0 ? Math.min(duration, seconds) : seconds);
  }

  stop(): void {
    const { source } = this;
    this.wishes += 1;
    this.follow(null);
    this.store.setState(SILENCE);
    source?.stop();
    this.ownElement?.removeAttribute('src');
    this.ownElement?.load();
    this.closeFile();
  }

  private async playNext(): Promise<void> {
    const { track } = this.getState();
    const next = track && this.queues.after(track);
    if (!next) return;
    this.store.setState({ track: next, duration: next.duration });
    if (await this.playOwn(0, 'starts')) next.onMarkListened?.();
  }

  /** Answers whether the file of the shown note could be opened in time. */
  private async playOwn(from: number, manner: 'starts' | 'goes on' | 'rests'): Promise<boolean> {
    const { track } = this.getState();
    if (!track) return false;
    this.wishes += 1;
    const wish = this.wishes;
    this.follow(null);
    this.store.setState({ playing: manner !== 'rests', currentTime: from, earpieceMode: false });

    const file = await this.openFile(track);
    if (wish !== this.wishes) return false;
    if (!file) {
      this.giveUp();
      return false;
    }
    this.ownElement ??= this.createOwnElement();
    this.ownElement.src = file.url;
    this.own.configure({ length: track.duration, onEnded: () => void this.playNext() });
    this.own.seek(from);
    if (manner === 'starts') this.own.play();
    if (manner === 'goes on') this.own.resume();
    this.follow(this.own);
    return true;
  }

  private giveUp(): void {
    this.wishes += 1;
    this.store.setState({ playing: false });
  }

  private createOwnElement(): HTMLAudioElement {
    const element = new Audio();
    element.preload = 'auto';
    this.own.attach(element);
    return element;
  }

  private follow(playback: Playback | null): void {
    this.leaveSource();
    this.source = playback;
    if (!playback) {
      this.leaveSource = () => {};
      return;
    }
    const show = () => {
      const { place, time, length } = playback.store.getState();
      this.store.setState({
        playing: place !== 'paused',
        currentTime: time,
        duration: length,
        earpieceMode: place === 'to-ear' || place === 'at-ear',
      });
    };
    this.leaveSource = playback.store.subscribe(show);
    show();
  }

  private openFile(track: VoiceNoteTrack): Promise<FileLease | null> {
    if (this.file?.trackId !== track.id) {
      this.closeFile();
      this.file = { trackId: track.id, lease: track.openFile() };
    }
    const { lease } = this.file;
    return lease.catch(() => {
      // The next attempt asks again.
      if (this.file?.lease === lease) this.file = null;
      return null;
    });
  }

  private closeFile(): void {
    this.file?.lease.then(
      (lease) => lease.release(),
      () => undefined,
    );
    this.file = null;
  }
}

export const globalVoicePlayer = new GlobalVoicePlayerController();

/** The whole state changes a few times a second: take only the part you show. */
export function useGlobalVoicePlayer(): GlobalVoicePlayerState;
export function useGlobalVoicePlayer<Slice>(select: (state: GlobalVoicePlayerState) => Slice): Slice;
export function useGlobalVoicePlayer(select: (state: GlobalVoicePlayerState) => unknown = (state) => state) {
  return useSyncExternalStore(globalVoicePlayer.subscribe, () => select(globalVoicePlayer.getState()));
}
