import { useSyncExternalStore } from 'react';
import { createStore } from 'zustand/vanilla';
import type { FileLease } from '../../../core/session/files';
import { onReconnect } from '../../../core/session/onReconnect';
import type { Session } from '../../../core/session/session';
import { createLatest } from '../../../core/tools/latest';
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
  /** Its file can't be opened or played. */
  failed: boolean;
}

const SILENCE: GlobalVoicePlayerState = {
  track: null,
  playing: false,
  currentTime: 0,
  duration: 0,
  earpieceMode: false,
  failed: false,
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
  /** What the own player was asked to play: a file that comes after the next request is not played. */
  private readonly requests = createLatest();
  /** The connection was lost since the player last stopped, so its notes may have been deleted without an event. */
  private mayHaveMissedDeletions = false;
  private session: Session | null = null;
  private leaveSession = () => {};

  constructor() {
    // Whoever starts something else while the next note is on its way no longer waits for that note.
    onMediaEvent('qel:media-play', () => !this.source && this.cancelPending());
  }

  readonly getState = (): GlobalVoicePlayerState => this.store.getState();
  readonly subscribe = (listener: () => void): (() => void) => this.store.subscribe(listener);

  /** A note ends with its message, with its room and with the session. */
  liveWith(session: Session): void {
    if (this.session === session) return;
    this.leaveSession();
    this.session = session;
    const stopListening = session.onMessageChange((change) => {
      if (change.kind === 'message:deleted') this.forget(({ messageId }) => messageId === change.messageId);
    });
    const stopOnReconnect = onReconnect(session, () => {
      this.mayHaveMissedDeletions = this.getState().track !== null;
      void this.dropDeletedNotes();
    });
    const unregister = session.registerAbility({
      onRoomGone: (goneId) => this.forget(({ roomId }) => roomId === goneId),
      onEnd: () => {
        this.stop();
        this.queues.clear();
      },
    });
    this.leaveSession = () => {
      stopListening();
      stopOnReconnect();
      unregister();
    };
  }

  setQueue(playbackContext: string, tracks: VoiceNoteTrack[]): void {
    this.queues.set(playbackContext, tracks);
  }

  /** The player of a message plays, or tells something new about the note that is shown already. */
  syncFromInlinePlayer(track: VoiceNoteTrack, playback: Playback): void {
    this.store.setState({ track });
    void this.openFile(track);
    if (this.source === playback) return;
    this.requests.cancel();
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
    else if (playing) this.cancelPending();
    else if (track) void this.playOwn(currentTime, 'starts');
  }

  seek(seconds: number): void {
    const { duration } = this.getState();
    this.source?.seek(duration > 0 ? Math.min(duration, seconds) : seconds);
  }

  stop(): void {
    const { source } = this;
    this.requests.cancel();
    this.follow(null);
    this.store.setState(SILENCE);
    this.mayHaveMissedDeletions = false;
    source?.stop();
    // The note's callbacks hold its whole conversation, which must not stay in memory after a sign-out.
    this.own.configure({});
    this.ownElement?.removeAttribute('src');
    this.ownElement?.load();
    this.closeFile();
  }

  private forget(isGone: (track: VoiceNoteTrack) => boolean): void {
    this.queues.remove(isGone);
    const { track } = this.getState();
    if (track && isGone(track)) this.stop();
  }

  /** Asks about the shown note and the next one only: a queue may hold hundreds that will never play. */
  private async dropDeletedNotes(): Promise<void> {
    const { track } = this.getState();
    if (!track || !this.mayHaveMissedDeletions || (await this.dropIfDeleted(track))) return;
    let next = this.queues.after(track);
    while (next && (await this.dropIfDeleted(next))) next = this.queues.after(track);
  }

  private async dropIfDeleted({ roomId, messageId }: VoiceNoteTrack): Promise<boolean> {
    if (!(await this.session?.isMessageDeleted(roomId, messageId))) return false;
    this.forget((track) => track.messageId === messageId);
    return true;
  }

  private playNext(): void {
    const { track } = this.getState();
    const next = track && this.queues.after(track);
    if (!next) return;
    this.store.setState({ track: next, duration: next.duration });
    // Nobody tapped this one, so its download has a limit. A press on the play button lifts it.
    void this.openFile(next, true);
    void this.playOwn(0, 'starts');
    void this.dropDeletedNotes();
  }

  private async playOwn(from: number, manner: 'starts' | 'goes on' | 'rests'): Promise<void> {
    const { track } = this.getState();
    if (!track) return;
    const { isLatest } = this.requests.begin();
    this.follow(null);
    this.store.setState({ playing: manner !== 'rests', currentTime: from, earpieceMode: false, failed: false });

    const file = await this.openFile(track);
    if (!isLatest()) return;
    if (!file) return this.store.setState({ playing: false, failed: true });
    this.ownElement ??= this.createOwnElement();
    this.ownElement.src = file.url;
    this.own.configure({ length: track.duration, onHeard: track.onMarkListened, onEnded: () => this.playNext() });
    this.own.seek(from);
    if (manner === 'starts') this.own.play();
    if (manner === 'goes on') this.own.resume();
    this.follow(this.own);
  }

  private cancelPending(): void {
    this.requests.cancel();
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
      const { place, time, length, failed } = playback.store.getState();
      this.store.setState({
        playing: place !== 'paused',
        currentTime: time,
        duration: length,
        earpieceMode: place === 'to-ear' || place === 'at-ear',
        failed,
      });
    };
    this.leaveSource = playback.store.subscribe(show);
    show();
  }

  private openFile(track: VoiceNoteTrack, isAutomatic = false): Promise<FileLease | null> {
    if (this.file?.trackId !== track.id) {
      this.closeFile();
      this.file = { trackId: track.id, lease: track.openFile(isAutomatic) };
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
