import { randomUUID } from 'node:crypto';
import {
  VOICE_BOT_LIMITS,
  type VoiceBotConfig,
  type VoiceBotState,
  type VoiceBotStatus,
  type VoiceBotTranscriptEntry,
} from '../../../protocol/bots/voiceBot';
import type { VoiceParticipant } from '../../../protocol/calls';
import type { Server } from '../../base/context';
import { runGuarded } from '../../base/guarded';
import { PacedStates } from '../../base/pacedStates';
import { RecentValues } from '../../base/recentValues';
import { SILENT, setCallBot } from '../../calls/calls';
import { memberIds } from '../../people/members';
import type { DialogueLine } from '../dialogue';
import { mentions } from '../mentions';
import { type AiProvider, type Clip, logUnexpected } from '../provider/aiProvider';
import { withoutAddresses } from './plainText';
import { speechTime } from './speechTime';
import { composeSpokenAnswer, greeting, type Phrase, speakersOf } from './spokenAnswer';
import { genderOf, loadVoiceConfig, storeVoiceConfig } from './voiceConfig';

const CLIP_LIFETIME_MS = 5 * 60_000;
const MAX_CLIPS = 8;
/** Long enough for a device to connect again and rejoin. */
const EMPTY_CALL_PATIENCE_MS = 15_000;

/** One answer, from the start of thinking to the end of its speech. */
interface Turn {
  cancel: AbortController;
  /** Set once it is being spoken. */
  speech?: Speech;
}

interface Answer {
  text: string;
  /** What is said of the text. */
  said: string;
  /** Null where clients speak it themselves. */
  clip: Clip | null;
}

interface Speech {
  id: string;
  /** An end that is reported before this time comes from a device that couldn't play it. */
  earliestEnd: number;
  endTimer: NodeJS.Timeout;
  /** The connections that were sent it and haven't reported its end. */
  playing: Set<string>;
}

/** The voice bot of one room. Its dialogue is plain text, so all of it stays in memory. */
export class VoiceBot {
  #config: VoiceBotConfig | undefined;
  #isActive = false;
  #transcript: VoiceBotTranscriptEntry[] = [];
  /** Phrases that wait for an answer until the current turn is over. */
  #pending: Phrase[] = [];
  #turn: Turn | undefined;
  #leaveTimer: NodeJS.Timeout | undefined;
  readonly #clips = new RecentValues<Clip>(MAX_CLIPS);
  /** Each holds the whole dialogue. */
  readonly #states: PacedStates;

  constructor(
    private readonly server: Server,
    private readonly ai: AiProvider,
    private readonly roomId: string,
  ) {
    this.#config = loadVoiceConfig(server, roomId);
    this.#states = new PacedStates(server.sentBytes, () => {
      const state = this.state();
      server.events.send(memberIds(server, roomId), 'voice-bot:state', state);
      return state;
    });
  }

  get isActive(): boolean {
    return this.#isActive;
  }

  get config(): VoiceBotConfig | undefined {
    return this.#config;
  }

  get #status(): VoiceBotStatus {
    if (!this.#turn) return 'listening';
    return this.#turn.speech ? 'speaking' : 'thinking';
  }

  state(): VoiceBotState {
    const { values, isConfigured, canTranscribe, canSpeak } = this.ai.settings();
    return {
      roomId: this.roomId,
      active: this.#isActive,
      status: this.#status,
      config: this.#config,
      voices: [],
      presets: [],
      transcript: this.#transcript,
      serviceConfigured: isConfigured,
      sttCapabilities: {
        whisperConfigured: canTranscribe,
        localSttAvailable: false,
        fasterWhisperAvailable: false,
        voskAvailable: false,
        sttEngine: canTranscribe ? 'whisper' : '',
      },
      ttsCapabilities: {
        ttsProvider: values.ttsProvider,
        openaiConfigured: canSpeak,
        piperAvailable: false,
        edgeAvailable: false,
      },
    };
  }

  announceState(): void {
    this.#states.announce(this.roomId);
  }

  clip(speechId: string): Clip | undefined {
    return this.#clips.get(speechId);
  }

  /** A bot that is in the call already only takes the config. */
  join(config: VoiceBotConfig, callerId: string, greets: boolean): void {
    const isNew = !this.#isActive;
    this.#takeConfig(config);
    this.#isActive = true;
    this.leaveIfStillAlone();
    if (isNew && greets) void this.#takeTurn(config, [callerId], async () => greeting(config));
    else this.#announce();
  }

  configure(config: VoiceBotConfig): void {
    this.#takeConfig(config);
    this.#announce();
  }

  leave(): void {
    if (!this.#isActive) return;
    clearTimeout(this.#leaveTimer);
    this.#isActive = false;
    this.#stop();
    this.#announce();
  }

  /** Leaves after a while, unless somebody is in the call by then. */
  leaveIfStillAlone(): void {
    clearTimeout(this.#leaveTimer);
    this.#leaveTimer = startTimer(EMPTY_CALL_PATIENCE_MS, () => {
      if (this.#seats().length === 0) this.leave();
    });
  }

  /** A typed phrase is always answered, a spoken one as the response mode says. */
  hear(phrase: Phrase, how: 'spoken' | 'typed'): void {
    const config = this.#config;
    if (!this.#isActive || !config) return;
    this.#record(phrase, false);
    if (how === 'typed' || config.responseMode === 'free' || mentions(phrase.text, config.name)) {
      this.#pending = [...this.#pending, phrase].slice(-VOICE_BOT_LIMITS.transcript);
    }
    if (this.#turn) this.announceState();
    else this.#answerPending();
  }

  interrupt(): void {
    if (!this.#turn) return;
    this.#stop();
    this.#announce();
  }

  /** The first believable report counts for everybody. Early ones end it only when nobody is left to play it. */
  playbackEnded(speechId: string, socketId: string): void {
    const speech = this.#turn?.speech;
    if (speech?.id !== speechId) return;
    speech.playing.delete(socketId);
    const isPlayed = this.#seats().some(({ socket, report }) => speech.playing.has(socket.id) && !report.deafened);
    if (!isPlayed || this.server.now() >= speech.earliestEnd) this.#finishTurn();
  }

  /** An answer under way is made of what has to be forgotten, so it goes too. */
  clearMemory(): void {
    if (this.#turn) this.#stop();
    this.#transcript = [];
    this.#clips.clear();
    this.#announce();
  }

  /** When the room or the server is gone. Sends nothing. */
  dispose(): void {
    clearTimeout(this.#leaveTimer);
    this.#states.stop();
    this.#isActive = false;
    this.#dropTurn();
    this.server.calls.bots.delete(this.roomId);
  }

  #takeConfig(config: VoiceBotConfig): void {
    this.#config = config;
    storeVoiceConfig(this.server, this.roomId, config);
  }

  /** Goes on with the phrases that wait, or listens. */
  #answerPending(): void {
    const config = this.#config;
    const dialogue = { transcript: this.#transcript, phrases: this.#pending.splice(0) };
    if (!config || dialogue.phrases.length === 0) this.#announce();
    else {
      const compose = (signal: AbortSignal) => composeSpokenAnswer(this.ai, config, dialogue, signal);
      void this.#takeTurn(config, speakersOf(dialogue.phrases), compose);
    }
  }

  async #takeTurn(
    config: VoiceBotConfig,
    askers: string[],
    compose: (signal: AbortSignal) => Promise<string>,
  ): Promise<void> {
    const turn: Turn = { cancel: new AbortController() };
    const { signal } = turn.cancel;
    this.#turn = turn;
    try {
      this.#announce();
      const text = await compose(signal);
      const said = withoutAddresses(text);
      const clip = signal.aborted ? null : await this.ai.speak(askers, said, signal);
      if (!signal.aborted) this.#speak(turn, config, { text, said, clip });
    } catch (error) {
      logUnexpected(error);
      if (!signal.aborted) runGuarded('voice bot', () => this.#finishTurn());
    }
  }

  #speak(turn: Turn, { name, voiceId }: VoiceBotConfig, { text, said, clip }: Answer): void {
    const { roomId, server } = this;
    const speechId = randomUUID();
    const { earliestEnd, latestEnd } = speechTime(said, clip);
    const sockets = this.#seats().map(({ socket }) => socket);
    turn.speech = {
      id: speechId,
      earliestEnd: server.now() + earliestEnd,
      endTimer: startTimer(latestEnd, () => this.#finishTurn()),
      playing: new Set(sockets.map(({ id }) => id)),
    };
    if (clip) this.#keepClip(speechId, clip);
    const audioUrl = clip ? `/api/voice-bot/${roomId}/speech/${speechId}` : '';
    const voiceGender = genderOf(voiceId);
    const speech = { roomId, speechId, audioUrl, fallbackClientTts: !clip, text: said, voiceGender };
    // Before the state, which holds the whole dialogue.
    server.events.sendTo(sockets, 'voice-bot:speech', speech);
    this.#record({ senderName: name, text }, true);
    this.#announce();
  }

  #keepClip(speechId: string, clip: Clip): void {
    this.#clips.set(speechId, clip);
    // A timer, so that a silent bot doesn't hold its last speeches in memory.
    startTimer(CLIP_LIFETIME_MS, () => this.#clips.delete(speechId));
  }

  #finishTurn(): void {
    this.#dropTurn();
    this.#answerPending();
  }

  #stop(): void {
    this.#dropTurn();
    this.#pending = [];
    const sockets = this.#seats().map(({ socket }) => socket);
    this.server.events.sendTo(sockets, 'voice-bot:stop', { roomId: this.roomId });
  }

  #dropTurn(): void {
    this.#turn?.cancel.abort();
    clearTimeout(this.#turn?.speech?.endTimer);
    this.#turn = undefined;
  }

  #record({ senderName, text }: DialogueLine, isBot: boolean): void {
    const { server, roomId } = this;
    const entry = { id: randomUUID(), ts: server.now(), senderName, text, isBot };
    this.#transcript = [...this.#transcript, entry].slice(-VOICE_BOT_LIMITS.transcript);
    server.events.send(memberIds(server, roomId), 'voice-bot:transcript', { roomId, entry });
  }

  /** Its state, and its tile in the call. */
  #announce(): void {
    const config = this.#isActive ? this.#config : undefined;
    setCallBot(this.server, this.roomId, config ? participantOf(this.roomId, config.name, this.#status) : null);
    this.announceState();
  }

  #seats() {
    return this.server.calls.in(this.roomId);
  }
}

/** Clients keep the bot's volume under these two ids. */
function participantOf(roomId: string, name: string, botStatus: VoiceBotStatus): VoiceParticipant {
  const identity = { socketId: `bot:${roomId}`, userId: `voice-bot:${roomId}`, username: name, displayName: name };
  const pictures = { avatarUrl: '', avatarOriginalUrl: '', frameId: '' };
  return { ...SILENT, ...identity, ...pictures, isBot: true, botStatus, speaking: botStatus === 'speaking' };
}

function startTimer(ms: number, work: () => void): NodeJS.Timeout {
  return setTimeout(() => runGuarded('voice bot', work), ms).unref();
}
