import { positionAt, type WatchPartyPlayback } from '../../../protocol/media/party';
import type { SeenRecord } from '../../../protocol/media/partyEvents';
import { clamp } from '../../core/tools/clamp';
import type { PartyState } from './partyState';

/** Where the party is at that time of the local clock, which may be minutes off. A `cap` above 0 is the duration. */
export function computePartyPosition(
  { party, serverClock }: Pick<PartyState, 'party' | 'serverClock'>,
  localNow: number,
  cap = 0,
): number {
  return party ? positionAt(party.playback, localNow + serverClock.offsetMs, cap) : 0;
}

/** Goes with whatever is meant for the track, and for the place in it, that this member sees. */
export function seenRecord({ seq, currentTrackId }: WatchPartyPlayback): SeenRecord {
  return { expectedSeq: seq, expectedTrackId: currentTrackId };
}

export function skipTarget(position: number, seconds: number, duration: number): number {
  return clamp(position + seconds, 0, duration > 0 ? duration : Number.POSITIVE_INFINITY);
}
