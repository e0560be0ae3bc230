import { canControl } from '../../../protocol/media/party';
import { PLAYER_STATE, type YouTubeDriver, type YouTubeEvent, type YouTubeStatus } from '../youtube/driver';
import type { PartyContext } from './partyContext';
import { NO_YOUTUBE } from './partyState';
import { youTubeVideoOf } from './partyTracks';
import { computePartyPosition, seenRecord } from './position';
import { checkDrift, leadFor, NEW_DRIFT, restartDrift } from './youTubeDrift';
import { correctPlayer, findMissingMeta, isStalePosition } from './youTubeRules';

/** For this long after a command, the player's changes count as its answer. Reported, they would bounce between members. */
const ECHO_WINDOW_MS = 1400;
/** Nobody presses anything sooner after the page has come to the front. */
const RETURN_MS = 500;
const SHOWN_TIME_STEP_SEC = 0.2;
const SHOWN_DURATION_STEP_SEC = 0.5;

export interface YouTubeSyncEvents {
  /** This device alone is paused. */
  isHeld(): boolean;
  /** Somebody who was paused on this device alone has pressed the player's own key. */
  onResumed(): void;
  onEnded(): void;
  onError(videoId: string, code: number): void;
}

/** Keeps YouTube's player in step with the party, and reports what only that player knows. */
export class YouTubeSync {
  private container: HTMLElement | null = null;
  private driver: YouTubeDriver | null = null;
  /** Null until the player is ready. */
  private playerState: number | null = null;
  private followedRecord = '';
  private echoEndsAt = 0;
  private reportedDuration = '';
  private drift = NEW_DRIFT;

  constructor(
    private readonly context: PartyContext,
    private readonly events: YouTubeSyncEvents,
  ) {
    let { volume, muted } = context.engine.getState();
    context.engine.subscribe(() => {
      const now = context.engine.getState();
      if (now.volume === volume && now.muted === muted) return;
      ({ volume, muted } = now);
      this.driver?.setVolume(volume, muted);
    });
    this.watchVisibility();
  }

  readonly mount = (container: HTMLElement | null): (() => void) => {
    if (container !== this.container) {
      this.container = container;
      this.replaceDriver();
    }
    return () => {
      if (this.container === container) this.mount(null);
    };
  };

  /** After the engine has taken a record, or was emptied. */
  follow(): void {
    const { store, engine } = this.context;
    const { currentTrack } = engine.getState();
    const videoId = youTubeVideoOf(currentTrack);
    if (videoId !== store.getState().youTubeVideoId) {
      store.setState({ ...NO_YOUTUBE, youTubeVideoId: videoId });
      this.replaceDriver();
    }
    const { party, youTubeDuration } = store.getState();
    if (!videoId || !party) return;
    if (!youTubeDuration) store.setState({ youTubeDuration: currentTrack?.duration ?? 0 });

    // A state also comes when somebody joins or a title is found: that must not move the player.
    const record = `${party.id}:${party.playback.seq}`;
    if (record === this.followedRecord) return;
    this.followedRecord = record;
    this.drift = restartDrift(this.drift);
    store.setState({ youTubeTime: this.expected });
    this.catchUp();
  }

  /** A player that isn't ready has no position of its own. */
  getCurrentTime(): number {
    return this.driver && this.playerState !== null ? this.driver.getCurrentTime() : this.expected;
  }

  /** Both the player and the party's record are at the video's end. */
  get hasEnded(): boolean {
    const { youTubeDuration } = this.context.store.getState();
    return this.playerState === PLAYER_STATE.ended && youTubeDuration > 0 && this.expected >= youTubeDuration;
  }

  resume(): void {
    this.followedRecord = '';
    this.follow();
  }

  pause(): void {
    this.suppressEcho();
    this.driver?.pause();
  }

  correctDrift(): void {
    const { playerState: state, behind, now } = this;
    const { memory, mustSeek } = checkDrift(this.drift, { state, behind, now });
    this.drift = memory;
    if (!mustSeek) return;
    this.suppressEcho();
    this.seek();
  }

  private get now(): number {
    return this.context.now();
  }

  private get expected(): number {
    const state = this.context.store.getState();
    return computePartyPosition(state, this.now, state.youTubeDuration);
  }

  private get behind(): number {
    return this.expected - this.getCurrentTime();
  }

  private get isEcho(): boolean {
    return this.now < this.echoEndsAt;
  }

  private get shouldPlay(): boolean {
    return Boolean(this.context.store.getState().party?.playback.playing) && !this.events.isHeld();
  }

  /** To where the party will be once the player goes on. */
  private seek(): void {
    const { expected, shouldPlay } = this;
    const { youTubeDuration } = this.context.store.getState();
    const { lead, underWay } = leadFor(this.drift, this.behind);
    const ahead = expected + lead;
    const isAhead = shouldPlay && (ahead < youTubeDuration || !youTubeDuration);
    this.drift = { ...this.drift, underWay: isAhead ? underWay : null };
    this.driver?.seekTo(isAhead ? ahead : expected);
  }

  /**
   * A phone that locks its screen pauses the video, and may go on by itself when it is back. Nobody asked for either, so
   * neither counts for the party, and the player returns to it.
   */
  private watchVisibility(): void {
    const { visibility, clock } = this.context.session.environment;
    let wasForeground = visibility.isForeground();
    visibility.subscribe(() => {
      if (visibility.isForeground() === wasForeground) return;
      wasForeground = !wasForeground;
      this.suppressEcho(wasForeground ? RETURN_MS : ECHO_WINDOW_MS);
      if (!wasForeground) return;
      this.rejoin();
      clock.after(RETURN_MS, () => this.rejoin());
    });
  }

  private rejoin(): void {
    if (this.playerState === PLAYER_STATE[this.shouldPlay ? 'paused' : 'playing']) this.catchUp();
  }

  private suppressEcho(forMs = ECHO_WINDOW_MS): void {
    this.echoEndsAt = this.now + forMs;
  }

  private replaceDriver(): void {
    const { store, engine, createYouTubeDriver } = this.context;
    this.driver?.destroy();
    this.driver = null;
    this.playerState = null;
    this.followedRecord = '';
    const videoId = store.getState().youTubeVideoId;
    if (!videoId || !this.container) return;
    const { currentTrack, selectedQuality } = engine.getState();
    this.driver = createYouTubeDriver(this.container, {
      videoId,
      autoplay: this.shouldPlay,
      title: currentTrack?.title,
      quality: selectedQuality,
      onEvent: (event) => this.receive(videoId, event),
    });
  }

  private catchUp(): void {
    const { driver, playerState: state } = this;
    const { party } = this.context.store.getState();
    if (!driver || state === null || !party) return;
    // While an earlier command is under way, the last reported state may be about to change.
    const isSettled = !this.isEcho || state === PLAYER_STATE.ended;
    const player = { state: isSettled ? state : PLAYER_STATE.buffering, currentTime: driver.getCurrentTime() };
    const { mustSeek, transport } = correctPlayer(player, this.shouldPlay, this.expected);
    if (transport) this.suppressEcho();
    if (mustSeek) this.seek();
    driver.setPlaybackRate(party.playback.playbackRate);
    if (transport) driver[transport]();
  }

  private receive(videoId: string, event: YouTubeEvent): void {
    if (event.event === 'error') {
      this.events.onError(videoId, event.code);
      return;
    }
    this.show(event);
    this.reportMeta(event);
    if (event.event === 'timeupdate') return;
    this.playerState = event.state;
    if (event.event === 'stateChange') {
      this.reportState(event);
    } else {
      const { volume, muted } = this.context.engine.getState();
      this.driver?.setVolume(volume, muted);
      this.catchUp();
    }
  }

  private show({ currentTime, duration }: YouTubeStatus): void {
    const { store } = this.context;
    const { youTubeTime, youTubeDuration } = store.getState();
    if (duration > 0 && Math.abs(duration - youTubeDuration) >= SHOWN_DURATION_STEP_SEC) {
      store.setState({ youTubeDuration: duration });
    }
    if (isStalePosition(currentTime, this.expected, this.shouldPlay, this.isEcho)) return;
    if (Math.abs(currentTime - youTubeTime) >= SHOWN_TIME_STEP_SEC) store.setState({ youTubeTime: currentTime });
  }

  private reportMeta(status: YouTubeStatus): void {
    const { store, channel } = this.context;
    const { party, userId } = store.getState();
    const entry = party?.queue[party.playback.currentIndex];
    if (!party || !entry) return;
    const durationKey = `${entry.id}:${Math.round(status.duration)}`;
    const hasRight = canControl(party, userId) || entry.addedByUserId === userId;
    const meta = findMissingMeta(entry, status, hasRight && durationKey !== this.reportedDuration);
    if (!meta) return;
    this.reportedDuration = durationKey;
    channel.emit('wp:track:update-title', { trackId: entry.id, ...meta });
  }

  /** Play and pause in the player's own controls count for everybody. */
  private reportState({ state, currentTime }: YouTubeStatus): void {
    const { store, channel } = this.context;
    const { party, userId } = store.getState();
    if (!party) return;
    const { playing } = party.playback;
    if (state === PLAYER_STATE.ended && playing) this.events.onEnded();
    if (state === PLAYER_STATE.playing && this.events.isHeld() && !this.isEcho) this.events.onResumed();
    const contradictsRecord = state === (playing ? PLAYER_STATE.paused : PLAYER_STATE.playing);
    if (!contradictsRecord || this.isEcho || !canControl(party, userId) || !channel.isConnected()) return;
    const action = playing ? 'pause' : 'play';
    const position = currentTime || this.getCurrentTime();
    channel.emit('wp:playback:action', { action, currentTime: position, ...seenRecord(party.playback) });
  }
}
