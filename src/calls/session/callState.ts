import { createStore } from 'zustand/vanilla';
import type { LocalCallState } from '../manager/config';
import type { VoiceLinkStats } from '../manager/link/statistics';
import type { LocalVideoState } from '../manager/video/localVideo';
import type { RemoteVideo } from '../manager/video/remoteVideos';

/** The one call this device can be in. Who takes part stands in the room's own record. */
export interface VoiceEngineState extends LocalCallState, LocalVideoState {
  roomId: string | null;
  connecting: boolean;
  joined: boolean;
  /** Joined, but the event channel was lost and the server hasn't answered the new join yet. */
  reconnecting: boolean;
  /** When the join was answered; 0 outside of a call. */
  startedAt: number;
  remoteVideos: RemoteVideo[];
  recording: boolean;
  recordingStartedAt: number | null;
  /** A recording has ended and isn't on the device yet. */
  savingRecording: boolean;
  connectionStats: VoiceLinkStats | null;
  /** What keeps the call from being as it should, for as long as it does. */
  micError: string | null;
  /** The person hears their own microphone. */
  loopback: boolean;
  /** The chosen microphone is missing, and the default one stands in for it. */
  isInputSubstituted: boolean;
}

export const outsideOfCall: VoiceEngineState = {
  roomId: null,
  connecting: false,
  joined: false,
  reconnecting: false,
  startedAt: 0,
  muted: false,
  deafened: false,
  isListenOnly: false,
  cameraOn: false,
  screenOn: false,
  cameraStream: null,
  screenStream: null,
  cameraFacing: 'user',
  remoteVideos: [],
  recording: false,
  recordingStartedAt: null,
  savingRecording: false,
  connectionStats: null,
  micError: null,
  loopback: false,
  isInputSubstituted: false,
};

/** The others know that this device is in the call. */
export const isOnAir = ({ joined, reconnecting }: VoiceEngineState): boolean => joined && !reconnecting;

/** Written by `voice` alone. It stands apart for those who must know of a call before calls are loaded. */
export const callStore = createStore<VoiceEngineState>(() => outsideOfCall);
