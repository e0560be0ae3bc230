import { StreamOutput } from './streamOutput';
import { Volumes } from './volumes';

interface PlaybackParts {
  getContext(): AudioContext;
  /** "" as long as nobody knows. */
  getUserId(socketId: string): string;
  outputId: string;
}

interface Heard {
  socketId: string;
  sound: StreamOutput;
}

/** Everything that comes out of the loudspeaker: the others' voices, the sound of their screens, and a test of one's own. */
export class CallPlayback {
  readonly #parts: PlaybackParts;
  readonly #volumes = new Volumes();
  /** By track: whoever shares a screen with sound is heard twice. */
  readonly #heard = new Map<MediaStreamTrack, Heard>();
  #ownVoice: StreamOutput | null = null;
  #outputId: string;

  constructor(parts: PlaybackParts) {
    this.#parts = parts;
    this.#outputId = parts.outputId;
  }

  /** Of the others. */
  get streams(): MediaStream[] {
    return [...this.#heard.values()].map(({ sound }) => sound.stream);
  }

  add(socketId: string, track: MediaStreamTrack): void {
    this.remove(track);
    this.#heard.set(track, { socketId, sound: this.#open(new MediaStream([track])) });
    this.applyVolumes();
  }

  remove(track: MediaStreamTrack): void {
    this.#heard.get(track)?.sound.close();
    this.#heard.delete(track);
  }

  removePeer(socketId: string): void {
    for (const [track, heard] of this.#heard) {
      if (heard.socketId === socketId) this.remove(track);
    }
  }

  /** Lets people hear themselves. */
  setLoopback(stream: MediaStream | null): void {
    if (this.#ownVoice?.stream === stream) return;
    this.#ownVoice?.close();
    this.#ownVoice = stream && this.#open(stream);
    this.applyVolumes();
  }

  setMasterVolume(percent: number): void {
    this.#volumes.master = percent;
    this.applyVolumes();
  }

  /** The key is a person or one of their connections. */
  setPeerVolume(key: string, percent: number): void {
    this.#volumes.setPerson(key, percent);
    this.applyVolumes();
  }

  setDeafened(deafened: boolean): void {
    this.#volumes.isDeafened = deafened;
    this.applyVolumes();
  }

  async setOutput(deviceId: string): Promise<void> {
    this.#outputId = deviceId;
    const sounds = [...this.#heard.values()].map(({ sound }) => sound);
    await Promise.all([...sounds, this.#ownVoice].map((sound) => sound && this.#chooseOutput(sound)));
  }

  /** Also when it becomes known who somebody is. */
  applyVolumes(): void {
    for (const { socketId, sound } of this.#heard.values()) {
      sound.setLoudness(this.#volumes.loudnessOf(this.#keysOf(socketId)));
    }
    this.#ownVoice?.setLoudness({ isMuted: this.#volumes.isDeafened, volume: 1, gain: 1 });
  }

  /** Phones pause what plays while the page is hidden. */
  resume(): void {
    for (const { sound } of this.#heard.values()) sound.resume();
    this.#ownVoice?.resume();
  }

  close(): void {
    for (const track of [...this.#heard.keys()]) this.remove(track);
    this.setLoopback(null);
  }

  #open(stream: MediaStream): StreamOutput {
    const sound = new StreamOutput(stream, this.#parts.getContext);
    void this.#chooseOutput(sound);
    return sound;
  }

  async #chooseOutput(sound: StreamOutput): Promise<void> {
    try {
      await sound.setOutput(this.#outputId);
    } catch (error) {
      console.warn('[WebRTC] setSinkId error on audio element:', error);
    }
  }

  #keysOf(socketId: string) {
    return { socketId, userId: this.#parts.getUserId(socketId) };
  }
}
