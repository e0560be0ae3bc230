import { Unreachable } from '../../core/failure';
import type { Clock } from '../../core/platform';
import type { WebRtcVoiceManager } from '../manager/WebRtcVoiceManager';

export const NOT_CONNECTED = 'Нет подключения к серверу';

/** How long the server may take to answer a join, with a connection that is on its way back included. */
const ANSWER_TIMEOUT_MS = 10_000;

/** What a call asks of the machinery behind it. */
export type CallManager = Pick<
  WebRtcVoiceManager,
  | 'start'
  | 'rejoin'
  | 'leave'
  | 'setMute'
  | 'setDeafen'
  | 'setInputDevice'
  | 'setOutputDevice'
  | 'setNoiseSuppression'
  | 'setNoiseSuppressionLevel'
  | 'setQualityPreset'
  | 'setMasterVolume'
  | 'setPeerVolume'
  | 'setLoopback'
  | 'toggleCamera'
  | 'switchCamera'
  | 'toggleScreenShare'
  | 'startRecording'
  | 'stopRecording'
>;

/** One stay in a room's call, from the request to join to the end. */
export class Call {
  readonly roomId: string;
  /** At the time of the join: the room may be gone before its recording is saved. */
  readonly roomName: string;
  /** Settles with the join, or as soon as it is given up. */
  joining: Promise<void> = Promise.resolve();
  /** The last choice of a microphone that the manager was given. */
  inputId = 'default';
  manager: CallManager | null = null;
  /** The server has let this device in. */
  answer = () => {};
  readonly #clock: Clock;
  readonly #answered: Promise<void>;
  #isStarted = false;

  constructor(roomId: string, roomName: string, clock: Clock) {
    this.roomId = roomId;
    this.roomName = roomName;
    this.#clock = clock;
    this.#answered = new Promise((resolve) => {
      this.answer = resolve;
    });
  }

  /** Fails without an answer from the server. */
  async start(manager: CallManager): Promise<void> {
    this.manager = manager;
    await manager.start();
    this.#isStarted = true;
    await this.#untilAnswered();
  }

  /** A new connection is in no call: the server dropped the old one, or the join never went out. */
  connectionBack(): void {
    if (this.#isStarted) this.manager?.rejoin();
  }

  end(): void {
    this.manager?.leave();
    this.answer();
  }

  async #untilAnswered(): Promise<void> {
    let cancelTimer = () => {};
    const timeout = new Promise<never>((_resolve, reject) => {
      cancelTimer = this.#clock.after(ANSWER_TIMEOUT_MS, () => reject(new Unreachable(NOT_CONNECTED)));
    });
    try {
      await Promise.race([this.#answered, timeout]);
    } finally {
      cancelTimer();
    }
  }
}
