/*
 * Holds a queue, the listener's settings and what is playing in one store, and has Playback carry
 * this out in the video element. Operations write the store first and then tell Playback to open,
 * reload, follow or apply settings, since it reads the track and settings from there. Playback
 * writes back what the element reports, and the end of a track returns here to decide what
 * follows. In sync mode a remote state takes the place of the local queue, and the caller decides.
 * A store subscription keeps the system's media session in step.
 */
import { createStore } from 'zustand/vanilla';
import type { MediaKind } from '../../../protocol/media/links';
import { MAX_PLAYBACK_RATE, MIN_PLAYBACK_RATE } from '../../../protocol/media/party';
import { failureText } from '../../core/failure';
import { steadyNow } from '../../core/native/clock';
import { clamp } from '../../core/tools/clamp';
import type { MediaAccess } from '../links/mediaAccess';
import { fetchResolvedMediaMeta } from '../links/mediaMeta';
import { createDemoTracks } from './demoAudio';
import { createDemoVideoTrack } from './demoVideo';
import { EQ_PRESETS, MAX_EQ_GAIN_DB } from './equalizer';
import { claimMediaSession, releaseMediaSession, type TransportHandler } from './mediaSession';
import { createOwnedVideo } from './ownedVideo';
import { Playback, type PlaybackEvents } from './Playback';
import { chooseQuality, currentSource } from './picture';
import {
  EMPTY_QUEUE,
  INITIAL_STATE,
  type MediaPlayerState,
  type MediaTrack,
  playsInElement,
  type StateChange,
  type VisualizerMode,
} from './playerState';
import { moveEntry, NEXT_REPEAT_MODE, nextIndex, previousIndex, removeEntry, replaceEntry, selectEntry } from './queue';
import { type RemotePlaybackSync, receiveRemoteState, toPendingSync } from './remoteSync';
import { type NativeStream, trackFromFile, trackFromLink, withMeta, withStream } from './tracks';

/** A player without a screen: a queue, one video element for its whole life, and a state to draw from. */
export class MediaPlayerEngine {
  private readonly store = createStore(() => INITIAL_STATE);
  private readonly video = createOwnedVideo();
  private readonly playback: Playback;
  private externalSyncMode = false;
  /**
   * onAutoplayBlocked is passed on in either mode, onEnded only in sync mode.
   */
  private externalEvents: Partial<PlaybackEvents> = {};
  private externalTransport: TransportHandler | null = null;
  /**
   * Set while a demo video is being recorded. It keeps a second recording from starting and lets
   * clearQueue abort the first.
   */
  private demoRecording: AbortController | null = null;

  constructor(private readonly access: MediaAccess) {
    // Playback applies the settings while it is being constructed, so the store and the element
    // must exist by now, as field initialisers ensure. The callbacks look up externalEvents when
    // they fire and so reach the latest ones.
    this.playback = new Playback(this.video.element, this.store, access, {
      onEnded: () => this.handleEnded(),
      onAutoplayBlocked: () => this.externalEvents.onAutoplayBlocked?.(),
    });
    this.store.subscribe((state, before) => this.syncMediaSession(state, before));
  }

  readonly getState = (): MediaPlayerState => this.store.getState();

  /** Listeners run in the middle of an operation: they may read, but must not act on the engine. */
  readonly subscribe = (listener: () => void): (() => void) =>
    this.store.subscribe(() => {
      // An exception would pass through setState into the operation that caused the change and
      // stop it halfway, for instance before Playback is told to open the track.
      try {
        listener();
      } catch (error) {
        console.error('A listener of the player failed:', error);
      }
    });

  /** Shows the picture there, until the returned function is called or another container takes it. Fit for a `ref`. */
  readonly mountPersistentMediaSlot = (container: HTMLElement | null): (() => void) => {
    this.moveVideo(container);
    return () => {
      if (this.video.element.parentElement === container) this.moveVideo(null);
    };
  };

  getMediaElement(): HTMLVideoElement {
    return this.video.element;
  }

  /** null until something has played whose sound the page may read. */
  getAnalyser(): AnalyserNode | null {
    return this.playback.graph?.analyser ?? null;
  }

  /** More exact than the state's `currentTime`, which follows a few times a second. */
  getCurrentTime(): number {
    return this.playback.position;
  }

  addFiles(files: Iterable<File>): void {
    this.append([...files].map(trackFromFile));
  }

  addUrl(link: string, title?: string, kind?: MediaKind): void {
    if (!link.trim()) return;
    const track = trackFromLink(link, title, kind);
    this.appendAndPlay(track);
    if (title?.trim()) return;
    // The answer may come after the track was removed, and updateTrackById then does nothing. The
    // entry is looked up again rather than reused, so changes made in the meantime survive.
    void fetchResolvedMediaMeta(track.src, this.access).then((meta) => {
      if (meta) this.updateTrackById(track.id, (entry) => withMeta(entry, meta));
    });
  }

  loadDemoTracks(): void {
    this.append(createDemoTracks());
  }

  async loadDemoVideo(): Promise<void> {
    if (this.demoRecording) return;
    const recording = new AbortController();
    this.demoRecording = recording;
    this.store.setState({ loading: true, error: null });
    try {
      this.appendAndPlay(await createDemoVideoTrack(recording.signal));
    } catch (error) {
      // clearQueue has already put the state in order, and by now it may describe another track.
      if (recording.signal.aborted) return;
      this.store.setState({ loading: false, error: failureText(error, 'Не удалось создать демо-видео') });
    } finally {
      // After clearQueue a new recording may have begun before this one ends. Its controller must
      // stay, or it could no longer be aborted.
      if (this.demoRecording === recording) this.demoRecording = null;
    }
  }

  /**
   * An index outside the queue is ignored. Selecting the current index opens that track again,
   * which switchTrackToNativeStream relies on.
   */
  selectTrack(index: number, autoplay = true): void {
    const { queue } = this.getState();
    if (queue[index]) this.open(selectEntry(queue, index), autoplay);
  }

  /**
   * Changes the entry but does not touch the element: a caller that alters the address of the
   * current track must open it again. Returns null for an unknown id.
   */
  updateTrackById(trackId: string, update: (track: MediaTrack) => MediaTrack): MediaTrack | null {
    const state = this.getState();
    const entry = state.queue.find(({ id }) => id === trackId);
    if (!entry) return null;
    const updated = update(entry);
    this.store.setState(replaceEntry(state, updated));
    return updated;
  }

  switchTrackToNativeStream(trackId: string, stream: NativeStream, autoplay = true): void {
    this.updateTrackById(trackId, (track) => withStream(track, stream));
    // Read after the update. Only the current track has to be opened again; for another one the
    // changed entry is enough.
    const { currentTrack, currentIndex } = this.getState();
    if (currentTrack?.id === trackId) this.selectTrack(currentIndex, autoplay);
  }

  moveTrack(from: number, to: number): void {
    this.store.setState(moveEntry(this.getState(), from, to));
  }

  removeTrack(trackId: string): void {
    const state = this.getState();
    const change = removeEntry(state, trackId);
    // Removing the current track opens what the change selects, and it plays on only if the old
    // one was playing. Removing another leaves the element undisturbed.
    if (state.currentTrack?.id === trackId) this.open(change, state.playing);
    else this.store.setState(change);
    // Comes last, when the element has let go of the address. The entries are taken from the old
    // state, as the new queue no longer has them.
    revokeObjectUrls(state.queue.filter(({ id }) => id === trackId));
  }

  /** The listener's settings stay. */
  clearQueue(): void {
    const { queue } = this.getState();
    // Aborted before the queue is emptied, so that a finished recording is not appended to it
    // afterwards.
    this.demoRecording?.abort();
    this.demoRecording = null;
    this.open(EMPTY_QUEUE, false);
    revokeObjectUrls(queue);
  }

  /** After an error it tries again. */
  async play(): Promise<void> {
    const { currentTrack } = this.getState();
    // With an empty queue selectTrack does nothing. An embedded link has no source for the
    // element, so play() leaves it alone.
    if (!currentTrack) this.selectTrack(0);
    else if (playsInElement(currentTrack)) await this.playback.play();
  }

  pause(): void {
    this.playback.pause();
  }

  togglePlay(): void {
    if (this.getState().playing) this.pause();
    else void this.play();
  }

  seek(seconds: number): void {
    const { currentTrack, duration } = this.getState();
    // A duration of 0 means it is not known yet, and a limit of 0 would turn seek(20) before
    // loading into a seek to the start. The substitute is finite because the element throws on an
    // infinite position.
    if (playsInElement(currentTrack)) this.playback.seek(clamp(seconds, 0, duration || Number.MAX_SAFE_INTEGER));
  }

  skip(offset: number): void {
    this.seek(this.getCurrentTime() + offset);
  }

  next(): void {
    // Null means that nothing follows, and the player stays where it is. The random number is
    // drawn here and handed in.
    const index = nextIndex(this.getState(), Math.random());
    if (index !== null) this.selectTrack(index);
  }

  prev(): void {
    // Going back keeps a paused player paused, unlike next(), which starts the track it selects.
    const index = previousIndex(this.getState());
    if (index === 'restart') this.seek(0);
    else this.selectTrack(index, this.getState().playing);
  }

  setVolume(value: number): void {
    const volume = clamp(value, 0, 1);
    // Moving the volume also decides on muting: 0 mutes, and a value above it unmutes. toggleMute
    // leaves the volume as it is, so the old loudness returns.
    this.changeSettings({ volume, muted: volume === 0 });
  }

  toggleMute(): void {
    this.changeSettings({ muted: !this.getState().muted });
  }

  setPlaybackRate(rate: number): void {
    this.changeSettings({ playbackRate: clamp(rate, MIN_PLAYBACK_RATE, MAX_PLAYBACK_RATE) });
  }

  setEqBand(band: number, gain: number): void {
    const limited = clamp(gain, -MAX_EQ_GAIN_DB, MAX_EQ_GAIN_DB);
    // Builds a new array, because after applyEqPreset the state holds the preset's own gains, and
    // writing into them would change the preset.
    const eqGains = this.getState().eqGains.map((old, index) => (index === band ? limited : old));
    this.changeSettings({ eqGains, eqPresetId: 'custom' });
  }

  applyEqPreset(presetId: string): void {
    const preset = EQ_PRESETS.find(({ id }) => id === presetId);
    if (preset) this.changeSettings({ eqGains: preset.gains, eqPresetId: preset.id });
  }

  cycleRepeat(): void {
    this.store.setState(({ repeat }) => ({ repeat: NEXT_REPEAT_MODE[repeat] }));
  }

  toggleShuffle(): void {
    this.store.setState(({ shuffle }) => ({ shuffle: !shuffle }));
  }

  setVisualizerMode(visualizerMode: VisualizerMode): void {
    this.store.setState({ visualizerMode });
  }

  setVideoQuality(qualityId: string): void {
    const before = this.getState();
    if (!before.currentTrack) return;
    this.store.setState(chooseQuality(before, qualityId));
    // Only a quality with another address needs loading anew. Otherwise the element plays on
    // without a gap.
    if (currentSource(this.getState()) !== currentSource(before)) this.playback.reload();
  }

  /** Whether it switched. Position and play state are kept; in a party they are the party's. */
  enableProxyForCurrentTrack(): boolean {
    return this.playback.switchToProxy();
  }

  /** In this mode the engine follows `syncRemoteState`, and leaves to the caller what comes after a track. */
  setExternalSyncMode(isOn: boolean, events: Partial<PlaybackEvents> = {}): void {
    this.externalSyncMode = isOn;
    this.externalEvents = events;
  }

  /** Takes the system's media keys while the sync mode is on. */
  setExternalTransportHandler(handler: TransportHandler | null): void {
    this.externalTransport = handler;
  }

  /** The queue must hold no object URLs: it replaces the present one without revoking anything. */
  syncRemoteState(queue: readonly MediaTrack[], index: number, remote: RemotePlaybackSync): void {
    // Worked out against the state before the change, since afterwards the old track could not be
    // compared with the new one.
    const { change, isNewTrack } = receiveRemoteState(this.getState(), queue, index, remote);
    const pending = toPendingSync(remote, steadyNow());
    this.store.setState(change);
    // A new track is loaded with the party's position still pending, while the same track is
    // corrected without loading. For an embedded link that stays the same, only the state changes.
    if (isNewTrack) this.playback.open(remote.playing, pending);
    else if (playsInElement(queue[index])) this.playback.follow(pending);
  }

  /** To be called regularly while the party plays. Far from it, the player jumps; the rest it makes up for by itself. */
  checkRemotePosition(): void {
    this.playback.catchUp('check');
  }

  destroy(): void {
    // Goes first, while Playback still works: it aborts a recording, empties the element and frees
    // the files. The store subscription then sees no track and releases the media session.
    this.clearQueue();
    this.playback.destroy();
    this.video.remove();
    this.setExternalSyncMode(false);
    this.externalTransport = null;
  }

  private append(tracks: MediaTrack[]): void {
    const { queue } = this.getState();
    this.store.setState({ queue: [...queue, ...tracks] });
    // Only the first tracks of an empty queue select something, and even then nothing starts.
    if (queue.length === 0) this.selectTrack(0, false);
  }

  private appendAndPlay(track: MediaTrack): void {
    const { queue } = this.getState();
    // The old length is the index of the appended track: with two tracks in the queue, the new one
    // is selected at 2.
    this.open(selectEntry([...queue, track], queue.length), true);
  }

  private open(change: StateChange, autoplay: boolean): void {
    this.store.setState(change);
    this.playback.open(autoplay);
  }

  /**
   * Works without a track too. Playback applies the settings again at each load, so they carry
   * over to the next track.
   */
  private changeSettings(change: StateChange): void {
    this.store.setState(change);
    this.playback.applySettings();
  }

  /**
   * The browser pauses an element that leaves the document, so one that should be playing is
   * started again. One that has ended is left out, because play() would begin it from the start.
   */
  private moveVideo(container: HTMLElement | null): void {
    const { element } = this.video;
    this.video.moveTo(container);
    // A container that left the page first has paused it.
    if (this.getState().playing && element.paused && !element.ended) void this.play();
  }

  private handleEnded(): void {
    // Set before deciding, so that the state is right when nothing follows. With repeat 'one',
    // play() on an ended element starts again from the beginning.
    this.store.setState({ playing: false });
    if (this.externalSyncMode) this.externalEvents.onEnded?.();
    else if (this.getState().repeat === 'one') void this.play();
    else this.next();
  }

  private syncMediaSession({ currentTrack: track, playing }: MediaPlayerState, before: MediaPlayerState): void {
    // The store changes several times a second during playback, so the session is claimed only for
    // new texts or when playing begins. Pausing does not release it.
    const isRenamed = track?.title !== before.currentTrack?.title || track?.artist !== before.currentTrack?.artist;
    if (!track) releaseMediaSession(this.handleMediaKey);
    else if (isRenamed || (playing && !before.playing)) claimMediaSession(this.handleMediaKey, track);
  }

  /**
   * One function for the engine's whole life, because claiming and releasing both pass it to name
   * this player. The actions are called as methods by name, so 'next' runs next(), and renaming
   * such a method breaks its key.
   */
  private readonly handleMediaKey: TransportHandler = (action) => {
    if (this.externalSyncMode && this.externalTransport) this.externalTransport(action);
    else void this[action]();
  };
}

/**
 * The browser keeps a file reachable until its URL is revoked, and afterwards the address cannot
 * be loaded again. Call it only once the tracks have left the queue.
 */
function revokeObjectUrls(tracks: readonly MediaTrack[]): void {
  for (const track of tracks) if (track.isObjectUrl) URL.revokeObjectURL(track.src);
}
