/*
 * Keeps the engine and the YouTube player at the place that the party's record gives, and turns
 * the user's actions into requests to the server. Each change of `party` in the store runs through
 * `applyPartyToPlayer`, and while the record plays, a timer corrects drift and repeats end
 * reports. An action reaches the players when the new record comes back the same way; `hold` is
 * the exception, a pause on this device alone. `streams` and `triedVideoIds` belong to one party
 * and are emptied when its id changes.
 */
import { NO_CONTROL } from '../../../protocol/media/party';
import type { PlaybackAction } from '../../../protocol/media/partyEvents';
import { playsInElement } from '../engine/playerState';
import { lacksTitle } from '../engine/tracks';
import { resolveYouTubeViaServer, type YouTubeStream } from '../links/youTubeStream';
import { SERVER_FALLBACK_CODES } from '../youtube/driver';
import { sendCommand, togglePauseRequest } from './commands';
import type { PartyPlayback } from './partyClient';
import type { PartyContext } from './partyContext';
import { selectCanControl, selectIsHeld, selectReportsEnds, selectSeekTarget } from './partyState';
import { toMediaTrack } from './partyTracks';
import { computePartyPosition, seenRecord, skipTarget } from './position';
import { YouTubeSync } from './YouTubeSync';
import { describeFallbackFailure, describePlayerError } from './youTubeRules';

const DRIFT_CHECK_MS = 2500;
const HAVE_CURRENT_DATA = 2;
const LONGEST_ANSWER_MS = 2000;
/** Durations that services tell are off by as much. */
const MISSED_END_SEC = 2;

/** Makes this device's players follow the open party's record. Nothing here changes that record but by asking the server. */
export function createPlayback(context: PartyContext): PartyPlayback {
  const { session, store, channel, engine, access, showError } = context;
  const { clock } = session.environment;
  /** By video id, for as long as the party is open. */
  const streams = new Map<string, YouTubeStream>();
  // A video gets one automatic try through the server; if it fails again, the error is shown
  // instead of starting a loop.
  const triedVideoIds = new Set<string>();
  let cancelDriftCheck: (() => void) | null = null;

  const getRecord = () => store.getState().party?.playback;
  const isHeld = () => selectIsHeld(store.getState());
  const hold = (heldSeq: number | null) => store.setState({ heldSeq });
  // Without a cap the position may run past the end of the track, which `correctDrift` and
  // `reportMissedEnd` rely on.
  const expected = (cap = 0) => computePartyPosition(store.getState(), context.now(), cap);
  const youTube = new YouTubeSync(context, {
    isHeld,
    onResumed: resumeHere,
    onEnded: requestAutoNext,
    onError: handleYouTubeError,
  });

  store.subscribe(({ party }, before) => {
    if (party === before.party) return;
    if (party?.id !== before.party?.id) forgetParty();
    applyPartyToPlayer();
  });
  engine.setExternalSyncMode(true, {
    onEnded: requestAutoNext,
    onAutoplayBlocked: () => store.setState({ autoplayBlocked: true }),
  });
  engine.setExternalTransportHandler((action) => {
    // Also open to members without control, since it only lets this device follow again.
    if (action === 'play' && isHeld()) return resumeHere();
    if (!selectCanControl(store.getState())) return;
    sendPlaybackAction(
      action === 'play' || action === 'pause' ? { action, currentTime: getPartyCurrentTime() } : { action },
    );
  });

  function forgetParty(): void {
    hold(null);
    streams.clear();
    triedVideoIds.clear();
    // This also gives back the media keys.
    engine.clearQueue();
    youTube.follow();
  }

  function applyPartyToPlayer(): void {
    const { party, serverClock } = store.getState();
    // Comes before the return, so that leaving the party also cancels the timer.
    scheduleDriftCheck();
    if (!party) return;
    const { playing, baseTime, currentIndex, playbackRate, repeat } = party.playback;
    const queue = party.queue.map((entry) =>
      toMediaTrack(entry, access.server, streams.get(entry.youtubeVideoId ?? '')),
    );
    // While held, the engine's own position is the target, so a changed queue doesn't move it.
    // Otherwise the record's time is converted from the server's clock to this device's:
    // `updatedAtMs` 10 000 with an offset of 400 gives 9 600.
    const followed = isHeld()
      ? { playing: false, targetTime: engine.getCurrentTime() }
      : {
          playing,
          targetTime: expected(queue[currentIndex]?.duration),
          baseTime,
          updatedAtMs: party.playback.updatedAtMs - serverClock.offsetMs,
        };
    engine.syncRemoteState(queue, currentIndex, { ...followed, playbackRate, repeat });
    youTube.follow();
  }

  function scheduleDriftCheck(): void {
    if (!getRecord()?.playing) {
      cancelDriftCheck?.();
      cancelDriftCheck = null;
      return;
    }
    cancelDriftCheck ??= clock.after(DRIFT_CHECK_MS, () => {
      // Must be cleared before scheduling again: `??=` would take the timer that has just fired
      // for a pending one, and the checks would stop.
      cancelDriftCheck = null;
      scheduleDriftCheck();
      if (!isHeld() && !store.getState().seekBarHeld) correctDrift();
      reportMissedEnd();
    });
  }

  function correctDrift(): void {
    const { readyState, currentTime } = engine.getMediaElement();
    if (store.getState().youTubeVideoId) {
      youTube.correctDrift();
      if (youTube.hasEnded) repeatEndReport();
    } else if (readyState >= HAVE_CURRENT_DATA) {
      engine.checkRemotePosition();
      const end = getDuration();
      // Both have to be over: with an end at 60, an element at 60 and an expected 61 report it
      // again, but after a seek back to 30 the expected position holds that off.
      if (end > 0 && currentTime >= end && expected() >= end) repeatEndReport();
    }
  }

  /** 0 until known. */
  function getDuration(): number {
    const { duration } = engine.getMediaElement();
    // An element without metadata gives `NaN` and a live stream `Infinity`; then the engine's own
    // figure is used.
    return store.getState().youTubeDuration || (Number.isFinite(duration) ? duration : engine.getState().duration);
  }

  function getPartyCurrentTime(): number {
    if (store.getState().youTubeVideoId) return youTube.getCurrentTime();
    // The other services' players don't tell their position.
    return engine.getState().currentTrack?.embedUrl ? expected() : engine.getCurrentTime();
  }

  function sendPlaybackAction(action: PlaybackAction): void {
    const record = getRecord();
    if (!record) return;
    if (selectCanControl(store.getState())) {
      store.setState({ autoplayBlocked: false });
      if (action.action === 'seek' && channel.isConnected()) rememberSeek(action.currentTime, record.seq);
      sendCommand(
        context,
        'wp:playback:action',
        'currentTime' in action ? { ...action, ...seenRecord(record) } : action,
      );
    } else {
      showError(NO_CONTROL);
    }
  }

  function rememberSeek(to: number, seenSeq: number): void {
    // Guesses the `seq` of the answer. At record 7 the first seek gets 8; a second one before the
    // answer gets 9, not 8 again.
    const seek = { to, seq: Math.max(seenSeq, store.getState().seek?.seq ?? 0) + 1 };
    store.setState({ seek });
    // Compares the object, so the timer of an older seek leaves a newer one alone.
    clock.after(LONGEST_ANSWER_MS, () => store.getState().seek === seek && store.setState({ seek: null }));
  }

  function pauseHere(): void {
    // Setting `heldSeq` leaves `party` as it is, so the subscription above applies nothing and
    // both players have to be paused here.
    hold(getRecord()?.seq ?? null);
    engine.pause();
    youTube.pause();
  }

  function resumeHere(): void {
    // Has to come first, because `applyPartyToPlayer` would still find the party held.
    hold(null);
    applyPartyToPlayer();
    youTube.resume();
  }

  /** Every member who may do so reports the end; the server tells repeats by the record that they name. */
  function requestAutoNext(): void {
    const record = getRecord();
    if (!record || !selectReportsEnds(store.getState())) return;
    channel.emit('wp:playback:action', {
      action: 'next',
      fromEnded: true,
      expectedIndex: record.currentIndex,
      ...seenRecord(record),
    });
  }

  /** The first report may have been lost with the connection, or this member had no control then. */
  function repeatEndReport(): void {
    if (channel.isConnected()) requestAutoNext();
  }

  /**
   * A film that stands still, as after `pauseHere`, never gets to its end, and the others may be waiting for it. Not so
   * with embedded players: some tell no position, and a live stream's duration stands still with them.
   */
  function reportMissedEnd(): void {
    const { party, userId } = store.getState();
    const { currentTrack, playing } = engine.getState();
    const hasCompany = party?.members.some((member) => member.online && member.userId !== userId);
    if (playing || !hasCompany || !playsInElement(currentTrack)) return;
    const end = getDuration();
    // With an end at 60, an expected 61.5 is still within the tolerance and 62.5 is reported.
    if (end > 0 && expected() > end + MISSED_END_SEC) repeatEndReport();
  }

  function handleYouTubeError(videoId: string, code: number): void {
    if (SERVER_FALLBACK_CODES.includes(code) && !triedVideoIds.has(videoId)) {
      triedVideoIds.add(videoId);
      void fallBackToServerStream(videoId, code);
    } else {
      store.setState({ youTubeError: { code, videoId, message: describePlayerError(code) } });
    }
  }

  async function fallBackToServerStream(videoId: string, code = 0): Promise<void> {
    const isShown = () => store.getState().youTubeVideoId === videoId;
    if (!isShown() || store.getState().youTubeServerLoading) return;
    store.setState({ youTubeServerLoading: true, youTubeError: null });
    const stream = await resolveYouTubeViaServer(videoId, access);

    // The store is read anew after the wait, as the party or the track may have changed.
    const { party } = store.getState();
    if (!party) return;
    if (isShown()) {
      const youTubeError = stream.ok ? null : { code, videoId, message: describeFallbackFailure(code, stream.error) };
      store.setState({ youTubeServerLoading: false, youTubeError });
    }
    if (!stream.ok) return;
    // Kept even if another track is shown by now; the queue built from here on uses it for this
    // video.
    streams.set(videoId, stream);
    const entry = party.queue.find((track) => track.youtubeVideoId === videoId && lacksTitle(track));
    if (entry && stream.title) {
      const { title, artist, duration } = stream;
      channel.emit('wp:track:update-title', { trackId: entry.id, title, artist: artist || 'YouTube', duration });
    }
    applyPartyToPlayer();
  }

  return {
    sendPlaybackAction,
    getPartyCurrentTime,
    fallBackToServerStream,
    mountYouTube: youTube.mount,
    skip(seconds) {
      const state = store.getState();
      const duration = getDuration();
      // After the answer to a seek, players report their old position a moment longer.
      const isSought = state.seek !== null && state.seek.seq === getRecord()?.seq;
      // Quick taps add up: from 10, two skips of 10 seek to 20 and then to 30, even if the player
      // still reports 10.
      const position = selectSeekTarget(state) ?? (isSought ? expected(duration) : getPartyCurrentTime());
      sendPlaybackAction({ action: 'seek', currentTime: skipTarget(position, seconds, duration) });
    },
    togglePlayPause() {
      if (isHeld()) resumeHere();
      else if (!selectCanControl(store.getState())) togglePauseRequest(context);
      else sendPlaybackAction({ action: getRecord()?.playing ? 'pause' : 'play', currentTime: getPartyCurrentTime() });
    },
    // With control the whole party is asked to pause; without it, only this device stops.
    pauseIfPlaying() {
      if (getRecord()?.playing && selectCanControl(store.getState()))
        sendPlaybackAction({ action: 'pause', currentTime: getPartyCurrentTime() });
      pauseHere();
    },
    pauseHere,
    resumeHere,
    resyncAfterAutoplayBlock() {
      hold(null);
      store.setState({ autoplayBlocked: false });
      applyPartyToPlayer();
      // The party may have paused since the notice appeared. The tap allows later starts all the same.
      if (getRecord()?.playing) void engine.play();
    },
  };
}
