import { createStore } from 'zustand/vanilla';
import { PARTY_CALL_PREFIX } from '../../../protocol/calls';
import { registerRunningWork } from '../../core/runningWork';
import type { VoiceLinkStats } from '../manager/link/statistics';
import type { Muting } from '../manager/microphone/muting';
import type { LocalVideoState } from '../manager/video/localVideo';
import type { RemoteVideo } from '../manager/video/remoteVideos';

/** The one call this device can be in. Who takes part stands in the room's own record. */
export interface VoiceEngineState extends Muting, LocalVideoState {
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
  /** The room whose join has failed. `micError` says why, and outlives the call. */
  failedRoomId: string | null;
  /** The person hears their own microphone. */
  loopback: boolean;
  /** The chosen microphone is missing, and the default one stands in for it. */
  isInputSubstituted: boolean;
  /** As the device gives it, before the noise suppression. Others may borrow it; only the call stops it. */
  micStream: MediaStream | null;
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
  isMutedByDeafening: false,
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
  failedRoomId: null,
  loopback: false,
  isInputSubstituted: false,
  micStream: null,
};

/** The others know that this device is in the call. */
export const isOnAir = ({ joined, reconnecting }: VoiceEngineState): boolean => joined && !reconnecting;

/** A party's voice channel is a call too, but it has its own panel: no call bar and no call screen. */
export const isInRoomCall = ({ roomId }: VoiceEngineState): boolean =>
  roomId !== null && !roomId.startsWith(PARTY_CALL_PREFIX);

/** A problem belongs to the room where it happened: other rooms don't show it. */
export function problemInRoom(
  { roomId, failedRoomId, micError }: VoiceEngineState,
  shownRoomId: string,
): string | null {
  return (roomId ?? failedRoomId) === shownRoomId ? micError : null;
}

/** Written by `voice` alone. It stands apart for those who must know of a call before calls are loaded. */
export const callStore = createStore<VoiceEngineState>(() => outsideOfCall);

registerRunningWork(() => {
  const { roomId, savingRecording } = callStore.getState();
  if (roomId) return 'call';
  return savingRecording ? 'files' : null;
});
registerRunningWork(() => (callStore.getState().recording ? 'recording' : null));
