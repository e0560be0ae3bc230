import { PARTY_CALL_PREFIX } from '../../../protocol/media/party';
import type { VoiceEngineState } from './callState';

/** A party's voice channel is a call too, but it has its own panel: no call bar and no call screen. */
export const isInRoomCall = ({ roomId }: VoiceEngineState): boolean =>
  roomId !== null && !roomId.startsWith(PARTY_CALL_PREFIX);
