import type { StoreApi } from 'zustand/vanilla';
import { isYouTubeUrl } from '../../../protocol/media/links';
import { steadyNow } from '../../core/native/clock';
import { parseServerMediaResource } from '../../core/server/signedMedia';
import { createLatest } from '../../core/tools/latest';
import type { MediaAccess } from '../links/mediaAccess';
import { type AudioGraph, createAudioGraph } from './audioGraph';
import { follow, NEW_FOLLOWER, type Occasion, occasionOf, openTrack } from './follow';
import { currentSource, receivePictureSize } from './picture';
import { linkOf, type MediaPlayerState } from './playerState';
import { isOnOwnServer, originOf, probeProxyErrorMessage, throughProxy } from './proxy';
import { replaceEntry } from './queue';
import type { PendingRemoteSync } from './remoteSync';
import { canSeek, isLive } from './seeking';

const CANNOT_PLAY = 'Не удалось воспроизвести медиафайл (проверьте ссылку, формат или доступность источника)';
const CANNOT_PLAY_YOUTUBE =
  'Не удалось воспроизвести ссылку YouTube во встроенном плеере (проверьте формат ссылки или откройте на YouTube)';

/** An address that fails again this soon after a new signature fails for another reason. */
const RENEWAL_INTERVAL_MS = 60_000;

export interface PlaybackEvents {
  onEnded(): void;
  onAutoplayBlocked(): void;
}

/** Plays the state's current track in one element, and writes back what the element reports. Knows no queue. */
export class Playback {
  graph: AudioGraph | null = null;
  private readonly listening = new AbortController();
  /** A late answer for an earlier load is dropped. */
  private readonly loads = createLatest();
  /** Unlike the state's `playing`, it holds through signing and through an error that is being mended. */
  private shouldPlay = false;
  /** The remote playback to follow, also after loading anew. */
  private remote: PendingRemoteSync | null = null;
  private followMemory = NEW_FOLLOWER;
  private signatureRenewedAt = 0;

  constructor(
    private readonly element: HTMLVideoElement,
    private readonly store: StoreApi<MediaPlayerState>,
    private readonly access: MediaAccess,
    private readonly events: PlaybackEvents,
  ) {
    this.listen();
    this.applySettings();
  }

  /** More exact than the state's, which follows a few times a second. */
  get position(): number {
    return this.hasMetadata ? this.element.currentTime : this.store.getState().currentTime;
  }

  /** The current track has changed; without one for the element, the element is emptied. */
  open(autoplay: boolean, remote: PendingRemoteSync | null = null): void {
    this.shouldPlay = autoplay;
    this.remote = remote;
    this.signatureRenewedAt = 0;
    this.load();
  }

  /** The same track from another address: it goes on where it was, or where the party is by then. */
  reload(): void {
    const currentTime = isLive(this.element, this.isOutside) ? 0 : this.position;
    this.store.setState({ currentTime, error: null, loading: true });
    this.load();
  }

  async play(): Promise<void> {
    this.shouldPlay = true;
    if (this.element.error) return this.reload();
    if (!this.hasSource) return;

    const { element } = this;
    const { isLatest } = this.loads.join();
    // Sound that the page may not read would come out of the graph as silence.
    if (element.crossOrigin) this.graph ??= createAudioGraph(element, this.store.getState().eqGains);
    const resuming = this.graph?.resume();
    const isCurrent = () => isLatest() && this.shouldPlay;
    try {
      await element.play();
      if ((await resuming) === false && isCurrent()) this.events.onAutoplayBlocked();
    } catch (refusal) {
      if (isCurrent()) this.handleRefusal(refusal);
    }
  }

  /** It also holds against the remote playback, until the next one comes. */
  pause(): void {
    this.remote = null;
    this.stop();
  }

  seek(seconds: number): void {
    if (this.hasMetadata && !canSeek(this.element, seconds, this.isOutside)) return;
    this.element.currentTime = seconds;
    this.store.setState({ currentTime: seconds });
  }

  /** A newer remote playback of the same track. */
  follow(remote: PendingRemoteSync): void {
    const before = this.remote;
    const isResumed = remote.playing && !before?.playing;
    this.remote = remote;
    this.shouldPlay = remote.playing;
    const { error } = this.element;
    if (error) {
      // A source that couldn't be reached at all is reported as an unsupported one.
      const mayBeNetwork = error.code === MediaError.MEDIA_ERR_NETWORK || !this.hasMetadata;
      if (isResumed || (remote.playing && mayBeNetwork)) this.reload();
    } else if (this.hasMetadata) {
      this.catchUp(occasionOf(remote, before, steadyNow()));
    } else if (!remote.playing) {
      this.stop();
    }
  }

  /** Compares the element with the remote playback, if it follows one. */
  catchUp(occasion: Occasion): void {
    if (!this.remote || !this.hasMetadata) return;
    const { element: player, isOutside, remote, followMemory } = this;
    const comparison = { player, isOutside, remote, occasion, memory: followMemory, now: steadyNow() };
    const { correction, memory } = follow(comparison);
    const { seekTo, playbackRate, waitMs, transport } = correction;
    this.followMemory = memory;
    // Only the element's: what the listener sees is the party's own.
    if (playbackRate !== undefined) player.playbackRate = playbackRate;
    if (waitMs !== undefined) setTimeout(() => this.catchUp('beat'), waitMs);
    // Started before the seek, so that a target at the very end is played to its "ended".
    if (transport === 'play') void this.play();
    if (transport === 'pause') this.stop();
    if (seekTo !== undefined) this.seek(seekTo);
  }

  switchToProxy(): boolean {
    const state = this.store.getState();
    const proxied = state.currentTrack && throughProxy(state.currentTrack, this.access);
    if (!proxied) return false;
    this.store.setState(replaceEntry(state, proxied));
    this.reload();
    return true;
  }

  applySettings(): void {
    const { volume, muted, playbackRate, eqGains } = this.store.getState();
    // Every load goes back to the default rate.
    Object.assign(this.element, { volume, muted, defaultPlaybackRate: playbackRate, playbackRate });
    this.graph?.setGains(eqGains);
  }

  destroy(): void {
    this.listening.abort();
    this.graph?.close();
    this.graph = null;
  }

  private get hasSource(): boolean {
    return this.element.hasAttribute('src');
  }

  private get hasMetadata(): boolean {
    return this.element.readyState >= HTMLMediaElement.HAVE_METADATA;
  }

  private get isOutside(): boolean {
    const track = this.store.getState().currentTrack;
    return track !== null && /^https?:/i.test(linkOf(track)) && !isOnOwnServer(linkOf(track), this.access);
  }

  private load(): void {
    const { isLatest } = this.loads.begin();
    const state = this.store.getState();
    const source = currentSource(state);
    this.followMemory = openTrack(this.followMemory);
    this.element.removeAttribute('src');
    this.element.load();

    if (!source) {
      const isEmbedPlaying = Boolean(state.currentTrack?.embedUrl && this.remote?.playing);
      this.store.setState({ playing: isEmbedPlaying, loading: false });
      this.leavePictureInPicture();
      if (!state.currentTrack) this.graph?.suspend();
      return;
    }
    if (!this.shouldPlay) this.store.setState({ playing: false, loading: false });
    if (!this.needsSignature(source)) {
      this.start(source);
      return;
    }
    // Signed now, not when the track was added: by now that signature may have expired.
    void this.access.signedMedia.getSignedMediaUrl(source).then((address) => {
      if (isLatest()) this.start(address);
    });
  }

  private start(address: string): void {
    // With a graph, other hosts must permit reading too: one that refuses fails, and takes the proxy.
    this.element.crossOrigin = this.graph || this.isReadable(address) ? 'anonymous' : null;
    this.element.src = address;
    this.applySettings();
    // Before there is metadata, this is where the element will begin.
    this.element.currentTime = this.remote ? 0 : this.store.getState().currentTime;
    if (this.shouldPlay && !this.remote) void this.play();
  }

  private stop(): void {
    this.shouldPlay = false;
    this.element.pause();
    this.store.setState({ playing: false });
  }

  /** The browser leaves that window open when the picture is gone, even after logout. */
  private leavePictureInPicture(): void {
    if (document.pictureInPictureElement === this.element) document.exitPictureInPicture().catch(() => undefined);
  }

  private isReadable(address: string): boolean {
    const isOnPageOrigin = originOf(address, location.href) === location.origin;
    return /^(?:blob|data):/i.test(address) || isOnPageOrigin || isOnOwnServer(address, this.access);
  }

  private needsSignature(address: string): boolean {
    return parseServerMediaResource(address, [originOf(this.access.server.getServerUrl()) ?? '']) !== null;
  }

  private listen(): void {
    const { element, store } = this;
    const on = (name: keyof HTMLMediaElementEventMap, listener: () => void) =>
      element.addEventListener(name, () => this.hasSource && listener(), { signal: this.listening.signal });
    const readDuration = () => {
      const known = Number.isFinite(element.duration) && element.duration;
      store.setState({ duration: known || store.getState().currentTrack?.duration || 0 });
    };
    const readPicture = () => {
      if (!this.hasMetadata) return;
      store.setState(receivePictureSize(store.getState(), element.videoWidth, element.videoHeight));
    };

    on('timeupdate', () => {
      store.setState({ currentTime: this.position });
      this.catchUp('beat');
    });
    on('durationchange', readDuration);
    on('resize', readPicture);
    on('loadedmetadata', () => {
      store.setState({ loading: false, error: null });
      readDuration();
      readPicture();
      if (element.videoHeight === 0) this.leavePictureInPicture();
      this.catchUp('moved');
    });
    on('progress', () => {
      const { buffered } = element;
      if (buffered.length > 0) store.setState({ buffered: buffered.end(buffered.length - 1) });
    });
    on('waiting', () => store.setState({ loading: true }));
    on('canplay', () => {
      store.setState({ loading: false });
      this.catchUp('beat');
    });
    on('seeked', () => this.catchUp('beat'));
    // These two arrive late, and also for the system's own controls: the element knows what holds now.
    const readPlaying = () => {
      if (element.error) return;
      this.shouldPlay = !element.paused;
      store.setState(element.paused ? { playing: false } : { playing: true, error: null });
    };
    on('play', readPlaying);
    on('pause', readPlaying);
    on('ended', () => this.events.onEnded());
    on('error', () => void this.handleError());
  }

  private handleRefusal(refusal: unknown): void {
    const name = refusal instanceof Error ? refusal.name : '';
    if (name === 'AbortError') return;
    if (name === 'NotAllowedError') {
      this.store.setState({ playing: false });
      this.events.onAutoplayBlocked();
      return;
    }
    const text = name === 'NotSupportedError' ? CANNOT_PLAY : 'Ошибка воспроизведения';
    this.store.setState({ playing: false, error: this.store.getState().error ?? text });
  }

  private async handleError(): Promise<void> {
    const track = this.store.getState().currentTrack;
    if (!track || this.renewSignature() || this.switchToProxy()) return;

    const error = isYouTubeUrl(linkOf(track)) ? CANNOT_PLAY_YOUTUBE : CANNOT_PLAY;
    this.store.setState({ playing: false, loading: false, error });
    if (!track.usingProxy) return;
    const { isLatest } = this.loads.join();
    const reason = await probeProxyErrorMessage(track.src, this.access);
    if (reason && isLatest()) this.store.setState({ error: reason });
  }

  /** A signature can expire in the middle of a film, and the element tells only that something failed. */
  private renewSignature(): boolean {
    if (!this.needsSignature(currentSource(this.store.getState()))) return false;
    if (Date.now() - this.signatureRenewedAt < RENEWAL_INTERVAL_MS) return false;
    this.signatureRenewedAt = Date.now();
    this.access.signedMedia.clearSignedMediaCache();
    this.reload();
    return true;
  }
}
