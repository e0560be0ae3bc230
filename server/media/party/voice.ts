import { PARTY_CALL_PREFIX } from '../../../protocol/calls';
import type { Server } from '../../base/context';
import { announceParty } from './partyState';
import { partyOfMember } from './partyStore';

const partyIdOf = (callId: string) => callId.slice(PARTY_CALL_PREFIX.length);

/** A party's voice channel is an ordinary call. Members outside it learn of it from the party's state. */
export function partyVoice(server: Server): void {
  server.calls.registerKind(PARTY_CALL_PREFIX, {
    requireAccess: (callId, caller) => partyOfMember(server, partyIdOf(callId), caller.id),
    announce(state) {
      const sockets = server.calls.in(state.roomId).map(({ socket }) => socket);
      server.events.sendTo(sockets, 'voice:room-state', state);
    },
    onSeatsChanged: (callId) => announceParty(server, partyIdOf(callId)),
  });
}
