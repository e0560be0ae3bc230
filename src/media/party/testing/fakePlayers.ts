/*
 * Stands in for the two players that a party drives, so that tests run without a page. The fake
 * engine keeps its state in a store and its position in a model player moved by the given clock,
 * while the fake YouTube keeps one status object that commands change. Beside what the party gets,
 * each returns handles by which a test plays the person or the device.
 */
import { createStore } from 'zustand/vanilla';
import type { TransportAction, TransportHandler } from '../../engine/mediaSession';
import { EMPTY_QUEUE, INITIAL_STATE, playsInElement } from '../../engine/playerState';
import { receiveRemoteState, toPendingSync } from '../../engine/remoteSync';
import { createModelPlayer } from '../../engine/testing/modelPlayer';
import { type CreateYouTubeDriver, PLAYER_STATE, type YouTubeDriverOptions } from '../../youtube/driver';
import type { PartyEngine } from '../partyContext';

/**
 * Given to the model player and shown by the element below, so that the two agree.
 */
const DURATION = 600;

/** An engine without a page. Its time moves with the clock. */
export function createFakeEngine(now: () => number) {
  const store = createStore(() => INITIAL_STATE);
  const player = createModelPlayer(now, { seekMs: 0, speed: 2 }, DURATION);
  let onEnded: (() => void) | undefined;
  // Does nothing until a handler is set, so a test may press a key before that.
  let pressMediaKey: TransportHandler = () => {};
  const engine: PartyEngine = {
    getState: store.getState,
    subscribe: store.subscribe,
    getCurrentTime: player.getTime,
    // 4 is the ready state of an element with enough data. Other tracks get what an empty element
    // shows: 0 and no duration.
    getMediaElement: () =>
      playsInElement(store.getState().currentTrack)
        ? { readyState: 4, currentTime: player.getTime(), duration: DURATION }
        : { readyState: 0, currentTime: 0, duration: Number.NaN },
    // The change is worked out from the state before the update, and a new track is opened before
    // the player follows the remote position.
    syncRemoteState(queue, index, remote) {
      const { change, isNewTrack } = receiveRemoteState(store.getState(), queue, index, remote);
      store.setState({ ...change, playing: remote.playing });
      if (isNewTrack) player.open();
      player.follow(toPendingSync(remote, now()));
    },
    checkRemotePosition: () => player.catchUp('check'),
    setExternalSyncMode(_isOn, events) {
      onEnded = events?.onEnded;
    },
    setExternalTransportHandler(handler) {
      pressMediaKey = handler ?? pressMediaKey;
    },
    // The player changes first: the store calls its subscribers at once, and they should find it
    // playing already.
    async play() {
      player.setPaused(false);
      store.setState({ playing: true });
    },
    pause() {
      player.setPaused(true);
      store.setState({ playing: false });
    },
    clearQueue: () => store.setState(EMPTY_QUEUE),
  };
  return {
    engine,
    state: store.getState,
    seek: player.seek,
    jumps: player.jumps,
    end: () => onEnded?.(),
    pressMediaKey: (action: TransportAction) => pressMediaKey(action),
  };
}

/** YouTube's player. Its time stands still. It reports the changes that commands cause like any other. */
export function createFakeYouTube() {
  let options: YouTubeDriverOptions | null = null;
  const status = {
    state: PLAYER_STATE.unstarted as number,
    currentTime: 0,
    duration: 300,
    title: 'Клип',
    author: 'Канал',
  };

  // Being told the state it is in already reports nothing. The event copies the status as it is
  // now but arrives in a microtask, after the command has returned, and goes to whoever holds the
  // options by then.
  function change(state: number): void {
    if (state === status.state) return;
    status.state = state;
    const event = { event: 'stateChange', ...status } as const;
    queueMicrotask(() => options?.onEvent(event));
  }

  const createDriver: CreateYouTubeDriver = (_container, given) => {
    options = given;
    return {
      play: () => change(PLAYER_STATE.playing),
      pause: () => change(PLAYER_STATE.paused),
      // Told to seek to 50 while unstarted, it moves and starts playing; paused, it moves and
      // stays paused; playing, it moves without an event.
      seekTo(seconds) {
        status.currentTime = seconds;
        if (status.state !== PLAYER_STATE.paused) change(PLAYER_STATE.playing);
      },
      setPlaybackRate() {},
      setVolume() {},
      getCurrentTime: () => status.currentTime,
      // Events still waiting in a microtask are dropped with the options.
      destroy() {
        options = null;
      },
    };
  };

  return {
    createDriver,
    status,
    /** As a person does in the player's own controls. */
    change,
    isShown: () => options !== null,
    becomeReady: () => options?.onEvent({ event: 'ready', ...status }),
    fail: (code: number) => options?.onEvent({ event: 'error', code }),
  };
}
