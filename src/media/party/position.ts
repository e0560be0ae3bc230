import { positionAt } from '../../../protocol/media/party';
import type { PartyState } from './partyState';

/** Where the party is at that time of the local clock, which may be minutes off. A `cap` above 0 is the duration. */
export function computePartyPosition(
  { party, serverClockOffset }: Pick<PartyState, 'party' | 'serverClockOffset'>,
  localNow: number,
  cap = 0,
): number {
  return party ? positionAt(party.playback, localNow + serverClockOffset, cap) : 0;
}

export function skipTarget(position: number, seconds: number, duration: number): number {
  return Math.max(0, Math.min(position + seconds, duration > 0 ? duration : Number.POSITIVE_INFINITY));
}
