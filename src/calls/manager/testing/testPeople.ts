import type { VoiceManagerConfig } from '../config';
import type { Muting } from '../microphone/muting';
import type { LocalVideoState } from '../video/localVideo';
import type { RemoteVideo } from '../video/remoteVideos';
import { WebRtcVoiceManager } from '../WebRtcVoiceManager';
import type { TestRoom } from './testRoom';

export interface TestPerson {
  manager: WebRtcVoiceManager;
  /** The sentences shown. */
  errors: string[];
  videos: RemoteVideo[];
  /** As last reported. */
  state: Partial<Muting & LocalVideoState>;
}

/** Somebody with a manager, in the same page as the others. */
export function createPerson(room: TestRoom, id: string, config: Partial<VoiceManagerConfig> = {}): TestPerson {
  const errors: string[] = [];
  const person = { errors, videos: [] as RemoteVideo[], state: { isListenOnly: false } };
  const manager = new WebRtcVoiceManager({
    socket: room.connect(id),
    roomId: room.roomId,
    currentUser: { id: `user ${id}`, username: id, displayName: id, avatarUrl: '' },
    // The browser's own beep doesn't survive it.
    noiseSuppression: false,
    onError: (text) => errors.push(text),
    onLocalStateChange: (muting) => Object.assign(person.state, muting),
    onLocalVideoChange: (video) => Object.assign(person.state, video),
    onRemoteVideosChange: (videos) => {
      person.videos = videos;
    },
    ...config,
  });
  return Object.assign(person, { manager });
}

const listening = new AudioContext({ sampleRate: 48_000 });

/** Settles as soon as something can be heard in the stream. */
export async function untilHeard(stream: MediaStream): Promise<void> {
  // The longest window there is: the test microphone's short beep must not pass between two looks.
  const meter = new AnalyserNode(listening, { fftSize: 32_768 });
  const source = listening.createMediaStreamSource(stream);
  source.connect(meter);
  const samples = new Float32Array(meter.fftSize);
  do {
    await new Promise((resolve) => setTimeout(resolve, 20));
    meter.getFloatTimeDomainData(samples);
  } while (samples.every((sample) => Math.abs(sample) < 0.001));
  source.disconnect();
}
