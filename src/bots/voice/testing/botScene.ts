/*
 * Builds the surroundings of a bot session for tests, with the network, clock, player and listener
 * under the test's control. Requests queue up until a test answers or cuts them, channel events
 * arrive when it calls `receive`, and the player and listener only record what they are told. The
 * session and the test hold the same objects, so what one does through them the other sees at
 * once. One memory storage serves the server access, the devices and the preferences.
 */
import { createStore } from 'zustand/vanilla';
import { normalizeVoiceBotState, type VoiceBotSpeech, type VoiceBotState } from '../../../../protocol/bots/voiceBot';
import { createAudioPreferences } from '../../../calls/audioPreferences';
import { outsideOfCall, type VoiceEngineState } from '../../../calls/session/callState';
import { createMemoryStorage } from '../../../core/native/testing/memoryStorage';
import { createServerAccess } from '../../../core/server/serverAccess';
import { createAbilities } from '../../../core/session/abilities';
import type { Environment, EventChannel } from '../../../core/session/environment';
import { createManualClock } from '../../../core/session/testing/manualClock';
import { createChosenDevices } from '../../../devices/chosenDevices';
import { standInSession } from '../../../widgets/testing/standInSession';
import type { VoiceBotListenerOptions } from '../listener/VoiceBotListener';
import type { Listener } from '../session/BotHearing';
import { VoiceBotSession } from '../session/VoiceBotSession';
import type { SpeechPlayerOptions } from '../speech/speechPlayer';

export const CONFIG = {
  name: 'Вера',
  traits: 'Штурман',
  voiceId: 'irina',
  responseMode: 'free',
  bargeIn: true,
} as const;

/** An active bot in the kitchen, on a server that recognises speech. */
export function botState(change: object = {}): VoiceBotState {
  // The change replaces whole top-level fields: `{ config: { name: 'A' } }` drops the usual traits
  // and voice instead of merging with them.
  const usual = { roomId: 'kitchen', active: true, config: CONFIG, sttCapabilities: { whisperConfigured: true } };
  return normalizeVoiceBotState({ ...usual, ...change }) as VoiceBotState;
}

/**
 * A fetch held open until the test settles it. Only the first `answer` or `cut` has an effect, as
 * a promise settles once, and the entry stays in the list afterwards.
 */
interface PendingRequest {
  path: string;
  init: RequestInit;
  /** Resolves once the client has dealt with the answer. */
  answer(body: object | string, status?: number): Promise<void>;
  /**
   * Fails the way a browser's fetch does without a network: a rejection, with no status or body.
   */
  cut(): Promise<void>;
}

/** The environment of a bot session, all moved by hand: server, event channel, call, player and listener. */
export function createBotScene() {
  const storage = createMemoryStorage();
  const requests: PendingRequest[] = [];
  // A timer's callback runs after the promise callbacks already queued, so the client's chain of
  // awaits has run by then. It needs the real setTimeout: with faked timers it would wait until
  // they are advanced.
  const nextTask = () => new Promise<void>((resolve) => setTimeout(resolve));
  const server = createServerAccess({
    storage,
    homeUrl: 'https://qel.test',
    fetch: (url, init = {}) =>
      new Promise((resolve, reject) => {
        // The executor runs synchronously, so a request is listed as soon as fetch is called.
        // `pathname` keeps percent-encoding and leaves out the host and the query.
        requests.push({
          path: new URL(String(url)).pathname,
          init,
          answer: (body, status = 200) => {
            // A string goes out unchanged, which lets a test send a body that isn't JSON.
            const text = typeof body === 'string' ? body : JSON.stringify(body);
            // A real body is read over an unknown number of tasks.
            resolve(Object.assign(new Response(null, { status }), { text: async () => text }));
            return nextTask();
          },
          cut: () => {
            reject(new TypeError('Failed to fetch'));
            return nextTask();
          },
        });
      }),
  });
  server.setAuthToken('token');

  const clock = createManualClock();
  const notices: string[] = [];
  const abilities = createAbilities();
  // Only these four members exist. Session code that reads another one gets undefined, despite the
  // cast further down.
  const environment: Partial<Environment> = { server, storage, clock, showError: (text) => void notices.push(text) };
  const session = standInSession({}, { environment: environment as Environment, registerAbility: abilities.register });
  const parts = {
    call: createStore(() => outsideOfCall),
    devices: createChosenDevices(storage),
    preferences: createAudioPreferences(storage),
    player: createPlayer(),
    listener: createListener(),
  };

  // Calling it again plays a reconnect: the old channel is closed before the new one is announced.
  // The new one starts with no handlers and nothing sent, while the scene's `channel` property
  // still holds the first.
  function openChannel() {
    const channel = createChannel();
    abilities.channelCloses();
    abilities.channelOpened(channel as unknown as EventChannel, { id: 'anna' } as never);
    return channel;
  }

  return {
    ...parts,
    session,
    server,
    storage,
    clock,
    notices,
    abilities,
    requests,
    channel: openChannel(),
    openChannel,
    createBot: () => new VoiceBotSession(session, parts),
    // The empty object is enough of a stream for the listener below, which only tests that there
    // is one. `change` comes last, so `{ micStream: null }` joins without a microphone.
    joinCall: (change: Partial<VoiceEngineState> = {}) =>
      parts.call.setState({ roomId: 'kitchen', joined: true, micStream: {} as MediaStream, ...change }),
    /** The latest request whose path ends so. */
    request(ending: string): PendingRequest {
      // Searches from the end, answered requests included, so a repeated action gives its newest
      // request.
      const found = requests.findLast(({ path }) => path.endsWith(ending));
      if (!found) throw new Error(`No request for ${ending}`);
      return found;
    },
  };
}

function createChannel() {
  type Handler = (payload?: unknown) => void;
  // Replaced rather than altered by `on` and `off`, so a handler that unsubscribes during
  // `receive` doesn't disturb the loop over the old list.
  let handlers: [string, Handler][] = [];
  const channel = {
    sent: [] as [string, unknown][],
    emit: (name: string, payload: unknown) => channel.sent.push([name, payload]),
    on(name: string, handler: Handler) {
      handlers = [...handlers, [name, handler]];
      return channel;
    },
    off(name: string, handler: Handler) {
      handlers = handlers.filter(([event, other]) => event !== name || other !== handler);
      return channel;
    },
    receive(name: string, payload?: unknown) {
      for (const [event, handler] of handlers) if (event === name) handler(payload);
    },
  };
  return channel;
}

/**
 * Plays nothing and never ends by itself. A test calls `playing.end()`, which only reports the
 * end: `playing` stays set until `stop` or the next `play`.
 */
function createPlayer() {
  const player = {
    options: null as SpeechPlayerOptions | null,
    playing: null as { speechId: string; end(): void } | null,
    setOptions(options: SpeechPlayerOptions) {
      player.options = options;
    },
    async play({ speechId }: VoiceBotSpeech, onEnded?: (speechId: string) => void) {
      player.playing = { speechId, end: () => onEnded?.(speechId) };
    },
    stop() {
      player.playing = null;
    },
    isEchoGuarded: () => player.playing !== null,
  };
  return player;
}

function createListener() {
  const listener = {
    starts: 0,
    /** Null while stopped. */
    options: null as VoiceBotListenerOptions | null,
    get running() {
      return this.options !== null;
    },
    start(options: VoiceBotListenerOptions) {
      // Server mode needs a microphone stream, so without one the start isn't counted and
      // `running` stays false. Other modes start without a stream.
      if (!options.stream && options.mode === 'server') return;
      listener.starts += 1;
      // A copy, because `updateConfig` and `rebindStream` write into it and must not change the
      // caller's object.
      listener.options = { ...options };
    },
    stop() {
      listener.options = null;
    },
    // While stopped, the change lands in a throwaway object and is lost, so the listener doesn't
    // seem to run.
    updateConfig: (change: Parameters<Listener['updateConfig']>[0]) =>
      void Object.assign(listener.options ?? {}, change),
    rebindStream: (stream: MediaStream | null) => void Object.assign(listener.options ?? {}, { stream }),
    startManualCapture() {
      listener.options?.onRecordingChange(true);
      return true;
    },
    stopManualCapture() {
      listener.options?.onRecordingChange(false);
    },
  };
  return listener;
}
