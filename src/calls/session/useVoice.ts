import { useStore } from 'zustand';
import type { Room } from '../../../protocol/records';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { type CallState, callStore } from './callState';
import { voice } from './voice';

/** From this level on somebody counts as speaking. */
const HEARD_FROM = 12;

/** A slice of the running call. */
export function useVoice<Slice>(select: (state: CallState) => Slice): Slice {
  return useStore(callStore, select);
}

/** Whether this device's person can be heard right now. */
export function useIsHeard(): boolean {
  return useStore(voice.micLevel, (level) => level > HEARD_FROM);
}

export function useMicLevel(): number {
  return useStore(voice.micLevel);
}

/** The room of the running call, as long as the list holds it. */
export function useCallRoom(): Room | undefined {
  const roomId = useVoice((state) => state.roomId);
  return useSessionState(({ rooms }) => rooms.find(({ id }) => id === roomId));
}
