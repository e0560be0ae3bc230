import { flushSync } from 'react-dom';
import { page } from 'vitest/browser';
import { callStore, outsideOfCall, type VoiceEngineState } from '../../session/callState';

/** What happens to somebody in the middle of a call. */
export const CALL_STATES: Record<string, Partial<VoiceEngineState>> = {
  'with the camera on': { cameraOn: true },
  'while sharing the screen': { screenOn: true },
  'while recording': { recording: true, recordingStartedAt: Date.now() - 3_600_000 },
  'muted and deafened': { muted: true, deafened: true },
  'without permission for the microphone': {
    muted: true,
    isListenOnly: true,
    micError: 'Микрофон недоступен — вы в режиме прослушивания.',
  },
  'with everything on': { cameraOn: true, screenOn: true, recording: true, recordingStartedAt: Date.now() },
};

const film = () => document.createElement('canvas').captureStream();

/** Somebody shows the screen and the camera, and Борис his camera. */
export const sharing = (): Partial<VoiceEngineState> => ({
  cameraOn: true,
  cameraStream: film(),
  screenOn: true,
  screenStream: film(),
  remoteVideos: [{ socketId: 'Борис', userId: 'Борис', kind: 'camera', stream: film() }],
});

/** The screens have followed when it returns. */
export function showCallState(state: Partial<VoiceEngineState> = {}): void {
  const inCall = { roomId: 'workshop', joined: true, startedAt: Date.now() };
  flushSync(() => callStore.setState({ ...outsideOfCall, ...inCall, ...state }));
}

/** Where the buttons are, in whole pixels. */
export function readPlaces(buttons: readonly RegExp[]): Record<string, number[]> {
  const places = buttons.map((name) => {
    const { left, top, width, height } = page.getByRole('button', { name }).element().getBoundingClientRect();
    return [String(name), [left, top, width, height].map(Math.round)] as const;
  });
  return Object.fromEntries(places);
}
