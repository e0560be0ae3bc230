/*
 * Keeps a person's muting state in step with the microphone that carries their voice. Opening,
 * switching or losing a device and the user's own mute and deafen requests all end in a new Muting
 * value, which is applied to the microphone and announced through onState. Failures become
 * messages and a listen-only state. Before start, a chosen device is only remembered; after close,
 * failures are dropped silently.
 */
import { Microphone, type MicrophoneParts } from './microphone';
import { gainMicrophone, loseMicrophone, type Muting, setDeafened, setMuted } from './muting';

const LISTENING_ONLY = 'Нет доступа к микрофону — вы в режиме прослушивания.';

interface OwnVoiceParts extends Omit<MicrophoneParts, 'onLost'> {
  inputId: string;
  muted: boolean;
  deafened: boolean;
  isMutedByDeafening: boolean;
  onError(text: string): void;
  /** The chosen microphone was missing at the start: the default one is in use. */
  onInputSubstituted(): void;
  /** The microphone in use was unplugged: this one took its place. */
  onInputReplaced(deviceId: string): void;
  /** Always called for this device; the others are notified only when `isChanged`. */
  onState(isChanged: boolean): void;
}

/** Whether and through which microphone this person speaks. */
export class OwnVoice {
  readonly microphone: Microphone;
  readonly #parts: OwnVoiceParts;
  #inputId: string;
  #muting: Muting;
  #isStarted = false;
  #isOver = false;

  constructor(parts: OwnVoiceParts) {
    const { inputId, muted, deafened, isMutedByDeafening } = parts;
    this.#parts = parts;
    this.#inputId = inputId;
    this.#muting = { muted, deafened, isListenOnly: false, isMutedByDeafening };
    this.microphone = new Microphone({ ...parts, onLost: () => void this.#replaceLost() });
    // No stream is open yet: the microphone remembers this and applies it once a device is
    // adopted.
    this.microphone.setMuted(muted);
  }

  get muting(): Readonly<Muting> {
    return this.#muting;
  }

  /** Never fails: without a microphone one listens. */
  async start(): Promise<void> {
    this.#isStarted = true;
    try {
      await this.#openAny();
    } catch (error) {
      if (this.#isOver) return;
      console.warn('[WebRTC] Mic unavailable, joining in listen-only mode:', error);
      this.#muting = loseMicrophone(this.#muting);
      this.#parts.onError('Микрофон недоступен — вы подключены в режиме прослушивания (слышите всех участников).');
      this.#parts.onState(false);
    }
  }

  /** Gives whether it worked. If not, the old one goes on. */
  async choose(deviceId: string): Promise<boolean> {
    const before = this.#inputId;
    this.#inputId = deviceId;
    // Nothing to open yet; start will use the id just stored.
    if (!this.#isStarted) return true;
    const { isListenOnly } = this.#muting;
    try {
      await this.microphone.open(deviceId);
    } catch (error) {
      if (this.#isOver) return false;
      // Goes back only if no later choice has been made: when B fails after C was chosen, C stays.
      if (this.#inputId === deviceId) this.#inputId = before;
      console.warn('[WebRTC] setInputDevice error:', error);
      const otherwise = isListenOnly ? 'Не удалось подключить микрофон.' : 'Не удалось переключить микрофон.';
      this.#parts.onError(explain(error) ?? otherwise);
      return false;
    }
    // Only someone who was listening gets unmuted here, and not while deafened. For a plain switch
    // the microphone carries the mute over itself.
    if (this.#muting.isListenOnly) this.#change(gainMicrophone(this.#muting));
    return true;
  }

  setMuted(muted: boolean): void {
    // Nothing changes for the others, so they aren't notified, but this device must still put its
    // button back.
    if (!muted && this.#muting.isListenOnly) {
      this.#parts.onError(LISTENING_ONLY);
      this.#parts.onState(false);
    } else {
      this.#change(setMuted(this.#muting, muted));
    }
  }

  setDeafened(deafened: boolean): void {
    this.#change(setDeafened(this.#muting, deafened));
  }

  close(): void {
    this.#isOver = true;
    this.microphone.close();
  }

  /** The chosen microphone may have stayed at home. */
  async #openAny(): Promise<void> {
    const chosen = this.#inputId;
    try {
      await this.microphone.open(chosen);
    } catch (error) {
      // The default is no way out if it was the one that failed, or if access was refused.
      if (this.#isOver || chosen === 'default' || isForbidden(error)) throw error;
      await this.microphone.open('default');
      this.#inputId = 'default';
      this.#parts.onInputSubstituted();
      this.#parts.onError('Выбранный микрофон недоступен — включён микрофон по умолчанию.');
    }
  }

  async #replaceLost(): Promise<void> {
    if (await this.choose('default')) {
      this.#parts.onInputReplaced('default');
      this.#parts.onError('Активный микрофон отключён — переключено на микрофон по умолчанию.');
    } else if (!this.#isOver) {
      // A false result also comes after close, hence the check above. Otherwise the dead stream is
      // dropped first, then the state turns to listening.
      this.microphone.release();
      this.#change(loseMicrophone(this.#muting));
    }
  }

  #change(muting: Muting): void {
    // Stored before onState, so that a callback reading muting sees the new state.
    this.#muting = muting;
    this.microphone.setMuted(muting.muted);
    this.#parts.onState(true);
  }
}

function isForbidden(error: unknown): boolean {
  return error instanceof Error && ['NotAllowedError', 'PermissionDeniedError'].includes(error.name);
}

function explain(error: unknown): string | undefined {
  if (isForbidden(error)) return 'Нет доступа к выбранному микрофону.';
  const isMissing = error instanceof Error && ['NotFoundError', 'OverconstrainedError'].includes(error.name);
  // Undefined lets choose word the message by whether a microphone was in use.
  return isMissing ? 'Выбранный микрофон недоступен или отключён.' : undefined;
}
