import type { CallUser } from '../../../protocol/calls';
import type { CallChannel } from './connection/peers';
import type { VoiceLinkStats } from './link/statistics';
import type { Muting } from './microphone/muting';
import type { CreateMicrophonePipeline } from './microphonePipeline';
import type { LocalVideoState } from './video/localVideo';
import type { RemoteVideo } from './video/remoteVideos';
import type { AcquireScreenStream } from './video/screen';
import type { VoiceQuality } from './voiceQuality';

export interface VoiceManagerConfig {
  socket: CallChannel;
  /** A room's id, or "wp:" and the id of a watch party. */
  roomId: string;
  /** The call of a direct chat, where somebody waits for one person. */
  isDirect?: boolean;
  currentUser: CallUser;
  /** What the person chose before. */
  muted?: boolean;
  deafened?: boolean;
  isMutedByDeafening?: boolean;
  selectedInputId?: string;
  selectedOutputId?: string;
  noiseSuppression?: boolean;
  noiseSuppressionLevel?: number;
  qualityPreset?: VoiceQuality;
  /** Cleans the voice. Without it the platform does what it can. */
  createMicrophonePipeline?: CreateMicrophonePipeline;
  acquireScreenStream?: AcquireScreenStream;

  /** The server has answered the join, or a later one after the connection was lost. */
  onJoined?(): void;
  /** 0 to 100, many times a second. */
  onMicLevelChange?(level: number): void;
  /** The microphone as the device gives it, null without one. The same stream may be reported again. */
  onMicStreamChange?(raw: MediaStream | null): void;
  onStatsChange?(stats: VoiceLinkStats): void;
  /** A sentence to show. */
  onError?(text: string): void;
  onLocalStateChange?(state: Muting): void;
  /** The chosen microphone was missing at the start: this call uses the default one, and the choice stays. */
  onInputSubstituted?(): void;
  /** The microphone in use was unplugged, and the call took another one. */
  onInputDeviceChanged?(deviceId: string): void;
  onLocalVideoChange?(state: LocalVideoState): void;
  onRemoteVideosChange?(videos: RemoteVideo[]): void;
  onRecordingChange?(recording: boolean, startedAt: number | null): void;
  /** The call ended while it was recorded. */
  onRecordingFinished?(recording: Blob): void;
}
