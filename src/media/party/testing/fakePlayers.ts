import { createStore } from 'zustand/vanilla';
import { EMPTY_QUEUE, INITIAL_STATE } from '../../engine/playerState';
import { receiveRemoteState } from '../../engine/remoteSync';
import { type CreateYouTubeDriver, PLAYER_STATE, type YouTubeDriverOptions } from '../../youtube/driver';
import type { PartyEngine } from '../partyContext';

/** An engine whose time stands still: its position is where it was last put. */
export function createFakeEngine() {
  const store = createStore(() => INITIAL_STATE);
  let onEnded: (() => void) | undefined;
  const engine: PartyEngine = {
    getState: store.getState,
    subscribe: store.subscribe,
    getCurrentTime: () => store.getState().currentTime,
    getMediaElement: () => ({ readyState: 4, currentTime: store.getState().currentTime, duration: 600 }),
    syncRemoteState(queue, index, remote) {
      const { change } = receiveRemoteState(store.getState(), queue, index, remote);
      store.setState({ ...change, playing: remote.playing, currentTime: remote.targetTime });
    },
    setExternalSyncMode(_isOn, events) {
      onEnded = events?.onEnded;
    },
    setExternalTransportHandler() {},
    play: async () => store.setState({ playing: true }),
    pause: () => store.setState({ playing: false }),
    seek: (currentTime) => store.setState({ currentTime }),
    clearQueue: () => store.setState(EMPTY_QUEUE),
  };
  return { engine, state: store.getState, end: () => onEnded?.() };
}

/** YouTube's player, likewise without time. It reports the changes that commands cause like any other. */
export function createFakeYouTube() {
  let options: YouTubeDriverOptions | null = null;
  const status = {
    state: PLAYER_STATE.unstarted as number,
    currentTime: 0,
    duration: 300,
    title: 'Клип',
    author: 'Канал',
  };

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
      seekTo(seconds) {
        status.currentTime = seconds;
        if (status.state !== PLAYER_STATE.paused) change(PLAYER_STATE.playing);
      },
      setPlaybackRate() {},
      setVolume() {},
      getCurrentTime: () => status.currentTime,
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
