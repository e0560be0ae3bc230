import { useStore } from 'zustand';
import type { Room } from '../../../protocol/records';
import { useRoom } from '../../rooms/useRoom';
import { callStore, type VoiceEngineState } from './callState';
import { voice } from './voice';

/** From this level on somebody counts as speaking. */
const HEARD_FROM = 12;

/** A slice of the running call. */
export function useVoice<Slice>(select: (state: VoiceEngineState) => Slice): Slice {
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
  return useRoom(useVoice((state) => state.roomId));
}
