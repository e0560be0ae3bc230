import { createStore, type StoreApi } from 'zustand/vanilla';
import { shallow } from 'zustand/vanilla/shallow';
import {
  normalizeTranscriptEntry,
  normalizeVoiceBotSpeech,
  normalizeVoiceBotState,
  type VoiceBotConfig,
  type VoiceBotState,
} from '../../../../protocol/bots/voiceBot';
import { readRecord } from '../../../../protocol/untrusted';
import type { AudioPreferences } from '../../../calls/audioPreferences';
import type { VoiceEngineState } from '../../../calls/session/callState';
import { isInRoomCall } from '../../../calls/session/callState';
import { failureText, isAbortError, ServerRefusal, Unreachable } from '../../../core/failure';
import type { EventChannel } from '../../../core/session/environment';
import type { Session } from '../../../core/session/session';
import { createLatest, type Latest, type Turn } from '../../../core/tools/latest';
import type { Preferences } from '../../../core/tools/preferences';
import type { ChosenDevices } from '../../../devices/chosenDevices';
import type { VoiceBotUtterance } from '../listener/VoiceBotListener';
import type { VoiceBotAudioPlayer } from '../speech/speechPlayer';
import { createVoiceBotApi, type VoiceBotApi } from '../voiceBotApi';
import { BotHearing, type Listener } from './BotHearing';
import { findBot } from './botPresence';
import { appendEntry, type BotAction, type BotDraft, chooseListeningEngine, withoutRoom } from './botState';

const RELOAD_AFTER_MS = 5000;

const FAILURES: Record<BotAction | 'utterance', string> = {
  join: 'Не удалось позвать бота',
  leave: 'Не удалось отключить бота',
  config: 'Не удалось сохранить настройки бота',
  prompt: 'Не удалось отправить фразу боту',
  clear: 'Не удалось очистить память бота',
  utterance: 'Ошибка распознавания речи',
};

export interface VoiceBotParts {
  call: StoreApi<VoiceEngineState>;
  devices: Preferences<ChosenDevices>;
  preferences: Preferences<AudioPreferences>;
  player: Pick<VoiceBotAudioPlayer, 'play' | 'stop' | 'setOptions' | 'isEchoGuarded'>;
  listener: Listener;
}

/** One stay in a room. Answers that arrive after its end are dropped. */
interface Visit {
  roomId: string;
  /** Requests and state events in their order. An answer is as old as its request. */
  states: Latest;
  /** The request or event that brought the shown state. */
  source?: Turn;
  /** Why the bot didn't hear this person. The next phrase that arrives takes it away. */
  hearingError?: string;
}

/** The voice bot of the running call, or of the room whose panel is open. It lives above the screens. */
export class VoiceBotSession {
  readonly store = createStore(() => withoutRoom);
  /** By room id. */
  readonly drafts = createStore<Record<string, BotDraft | undefined>>(() => ({}));
  readonly hearing: BotHearing;
  readonly #session: Session;
  readonly #parts: VoiceBotParts;
  readonly #api: VoiceBotApi;
  #channel: EventChannel | null = null;
  #visit: Visit | null = null;
  #panel: { roomId: string } | null = null;
  #lastSpeechId = '';

  constructor(session: Session, parts: VoiceBotParts) {
    this.#session = session;
    this.#parts = parts;
    this.#api = createVoiceBotApi(session.environment.server);
    this.hearing = new BotHearing(parts.listener, session.environment.storage, {
      isEchoGuarded: () => parts.player.isEchoGuarded(),
      onUtterance: (utterance) => void this.#sendUtterance(utterance),
      onBargeIn: () => this.#bargeIn(),
      onRecordingChange: (isRecordingUtterance) => this.store.setState({ isRecordingUtterance }),
      onError: (text) => this.#showHearingError(text),
    });

    parts.devices.subscribe(() => this.#followOutput());
    parts.preferences.subscribe(() => this.#followOutput());
    parts.call.subscribe((now, before) => {
      if (now.roomId !== before.roomId) parts.player.stop(true);
      if (now.deafened !== before.deafened) this.#followOutput();
      this.#followRoom();
    });
    session.registerAbility({
      onChannel: (channel) => this.#openChannel(channel),
      onRoomGone: (roomId) => this.drafts.setState({ [roomId]: undefined }),
      onEnd: () => {
        this.#panel = null;
        this.#enter(null);
        this.drafts.setState({}, true);
      },
    });
    this.#followRoom();
  }

  /** A room's panel is open until the returned function is called. */
  showPanel(roomId: string): () => void {
    const panel = { roomId };
    this.#panel = panel;
    // No event says that a developer has configured the service meanwhile.
    if (this.#visit?.roomId === roomId) void this.#load(this.#visit);
    this.#followRoom();
    return () => {
      if (this.#panel === panel) this.#panel = null;
      this.#followRoom();
    };
  }

  async summon(config: VoiceBotConfig): Promise<void> {
    await this.#act('join', (roomId) => this.#api.joinVoiceBot(roomId, config));
  }

  async dismiss(): Promise<void> {
    this.#parts.player.stop(true);
    await this.#act('leave', (roomId) => this.#api.leaveVoiceBot(roomId));
  }

  async updateConfig(config: VoiceBotConfig): Promise<void> {
    await this.#act('config', (roomId) => this.#api.updateVoiceBotConfig(roomId, config));
  }

  async clearMemory(): Promise<void> {
    await this.#act('clear', (roomId) => this.#api.clearVoiceBotMemory(roomId));
  }

  /** Whether it was sent. Only then does the draft go, unless the person has typed on. */
  async sendTextPrompt(text: string): Promise<boolean> {
    if (!text.trim()) return false;
    return this.#act('prompt', async (roomId) => {
      await this.#api.sendVoiceBotPrompt(roomId, text.trim());
      if (this.drafts.getState()[roomId]?.prompt === text) this.editDraft(roomId, { prompt: '' });
      return null;
    });
  }

  interrupt(): void {
    this.#parts.player.stop();
    // It is silent here already, and the server ends the speech by itself in any case.
    if (this.#visit) this.#api.interruptVoiceBot(this.#visit.roomId).catch(() => undefined);
  }

  toggleManualRecord(): void {
    if (this.store.getState().isRecordingUtterance) this.#parts.listener.stopManualCapture();
    else this.#parts.listener.startManualCapture();
  }

  editDraft(roomId: string, change: BotDraft): void {
    this.drafts.setState((drafts) => ({ [roomId]: { ...drafts[roomId], ...change } }));
  }

  clearError(): void {
    this.store.setState({ error: null });
  }

  /** Plays the payload of "voice-bot:speech", if it belongs to this device's call. */
  receiveSpeech(payload: unknown): void {
    const speech = normalizeVoiceBotSpeech(payload);
    if (!speech || speech.roomId !== this.#parts.call.getState().roomId) return;
    // A speech that was held during loading may have come through the channel too.
    if (speech.speechId && speech.speechId === this.#lastSpeechId) return;
    this.#lastSpeechId = speech.speechId;
    const { roomId } = speech;
    this.#followOutput();
    void this.#parts.player.play(speech, (speechId) => {
      this.#channel?.emit('voice-bot:playback-ended', { roomId, speechId });
    });
  }

  #openChannel(channel: EventChannel): () => void {
    const onState = (payload: unknown) => {
      if (this.#visit) this.#accept(this.#visit, normalizeVoiceBotState(payload), this.#visit.states.begin());
    };
    const onSpeech = (payload: unknown) => this.receiveSpeech(payload);
    const onStop = (payload: unknown) => {
      if (readRecord(payload)?.roomId === this.#visit?.roomId) this.#parts.player.stop();
    };
    const onTranscript = (payload: unknown) => {
      const event = readRecord(payload);
      const entry = normalizeTranscriptEntry(event?.entry);
      const { state } = this.store.getState();
      if (entry && state && event?.roomId === state.roomId) this.store.setState({ state: appendEntry(state, entry) });
    };
    // Events were missed while the connection was away.
    const onConnect = () => this.#visit && void this.#load(this.#visit);

    this.#channel = channel;
    channel.on('voice-bot:state', onState).on('voice-bot:transcript', onTranscript);
    channel.on('voice-bot:speech', onSpeech).on('voice-bot:stop', onStop).on('connect', onConnect);
    return () => {
      this.#channel = null;
      channel.off('voice-bot:state', onState).off('voice-bot:transcript', onTranscript);
      channel.off('voice-bot:speech', onSpeech).off('voice-bot:stop', onStop).off('connect', onConnect);
    };
  }

  #followRoom(): void {
    const call = this.#parts.call.getState();
    const roomId = isInRoomCall(call) ? call.roomId : (this.#panel?.roomId ?? null);
    if (roomId === this.store.getState().roomId) this.#followMicrophone();
    else this.#enter(roomId);
  }

  #enter(roomId: string | null): void {
    this.#visit = roomId ? { roomId, states: createLatest() } : null;
    this.#lastSpeechId = '';
    this.#parts.player.stop(true);
    this.store.setState({ ...withoutRoom, roomId, loading: roomId !== null });
    this.#followMicrophone();
    if (this.#visit) void this.#load(this.#visit);
  }

  #followMicrophone(): void {
    const call = this.#parts.call.getState();
    const { state, listeningEngine: before } = this.store.getState();
    const listeningEngine = chooseListeningEngine(state, call);
    if (listeningEngine !== before) this.store.setState({ listeningEngine });
    this.hearing.follow(listeningEngine, call.micStream, state?.config?.bargeIn ?? false);
  }

  #followOutput(): void {
    const { roomId, deafened } = this.#parts.call.getState();
    const { outputId } = this.#parts.devices.getState();
    const { volume, peerVolumes } = this.#parts.preferences.getState();
    const botId = findBot(this.#session.store.getState(), roomId)?.userId ?? `voice-bot:${roomId}`;
    const botVolume = peerVolumes[botId] ?? 100;
    this.#parts.player.setOptions({ deafened, volume: (volume / 100) * (botVolume / 100), sinkId: outputId });
  }

  async #load(visit: Visit): Promise<void> {
    const { source } = visit;
    try {
      await this.#requestState(visit, (roomId) => this.#api.fetchVoiceBotState(roomId));
    } catch (error) {
      // Without a fresh state, a bot in the call would not hear this person, or one that has left would be sent phrases.
      if (error instanceof Unreachable || (error instanceof ServerRefusal && error.status >= 500)) {
        this.#session.environment.clock.after(RELOAD_AFTER_MS, () => {
          if (this.#visit === visit && visit.source === source) void this.#load(visit);
        });
      }
    }
    if (this.#visit === visit) this.store.setState({ loading: false });
  }

  /** A state that arrived by event meanwhile wins: the server sends one after every change. */
  async #requestState(visit: Visit, request: (roomId: string) => Promise<VoiceBotState | null>): Promise<void> {
    const turn = visit.states.begin();
    this.#accept(visit, await request(visit.roomId), turn);
  }

  #accept(visit: Visit, state: VoiceBotState | null, turn: Turn): void {
    if (this.#visit !== visit || state?.roomId !== visit.roomId || !turn.accept()) return;
    visit.source = turn;
    const before = this.store.getState().state;
    // Every status brings a fresh copy of the settings: only different ones replace what is being typed.
    if (before && !shallow(before.config, state.config)) this.editDraft(state.roomId, { settings: undefined });
    this.store.setState({ state });
    if (!state.active) this.#parts.player.stop(true);
    this.#followMicrophone();
  }

  async #act(busy: BotAction, request: (roomId: string) => Promise<VoiceBotState | null>): Promise<boolean> {
    const visit = this.#visit;
    if (!visit || this.store.getState().busy) return false;
    this.store.setState({ busy, error: null });
    try {
      await this.#requestState(visit, request);
      return true;
    } catch (error) {
      if (isAbortError(error)) return false;
      const text = failureText(error, FAILURES[busy]);
      if (this.#visit === visit) this.#showError(text);
      else this.#session.environment.showError(text);
      return false;
    } finally {
      if (this.#visit === visit) this.store.setState({ busy: null });
    }
  }

  async #sendUtterance(utterance: VoiceBotUtterance): Promise<void> {
    const visit = this.#visit;
    if (!visit) return;
    try {
      await this.#api.sendVoiceBotUtterance(visit.roomId, utterance);
      if (this.#visit === visit && this.store.getState().error === visit.hearingError) this.clearError();
    } catch (error) {
      // A phrase that crossed the bot's leaving has no one to reach.
      if (this.#visit !== visit || !this.store.getState().state?.active) return;
      this.#showHearingError(failureText(error, FAILURES.utterance));
    }
  }

  #showHearingError(error: string): void {
    if (this.#visit) this.#visit.hearingError = error;
    this.#showError(error);
  }

  #bargeIn(): void {
    this.#parts.player.stop();
    if (this.#visit) this.#channel?.emit('voice-bot:interrupt', { roomId: this.#visit.roomId });
  }

  /** With the panel closed it is a notice too, once: else people would talk to a bot that doesn't hear them. */
  #showError(error: string): void {
    if (!this.#panel && error !== this.store.getState().error) this.#session.environment.showError(error);
    this.store.setState({ error });
  }
}
