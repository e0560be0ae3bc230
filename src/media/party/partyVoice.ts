/*
 * Presents the device's call as the open party's voice channel. Changes of the call, the local
 * choices and incoming participant lists all lead to `publish`, which rebuilds the party store's
 * `voice` from them. Commands run the other way, to the call or to the choices, and leaving a
 * party ends its call.
 */
import { createStore } from 'zustand/vanilla';
import { shallow } from 'zustand/vanilla/shallow';
import { PARTY_CALL_PREFIX } from '../../../protocol/calls';
import { normalizeParticipants } from '../../../protocol/room';
import { readRecord } from '../../../protocol/untrusted';
import { type CallPolicy, wideCalls } from '../../calls/session/callPolicy';
import type { PartyVoice } from './partyClient';
import type { PartyContext } from './partyContext';
import { INITIAL_PARTY_STATE, type PartyVoiceState } from './partyState';

const PARTY_CALLS: CallPolicy = {
  ...wideCalls,
  keepsChoices: false,
  texts: { ...wideCalls.texts, joinFailed: 'Не удалось подключиться к голосовому чату комнаты' },
};

const OUTSIDE = INITIAL_PARTY_STATE.voice;
const USUAL_CHOICES = { noiseSuppression: OUTSIDE.noiseSuppression, peerVolumes: OUTSIDE.peerVolumes };

/** The party's voice channel is the device's one call, so it can't run beside a room's. */
export function createPartyVoice({ session, store, voice }: PartyContext): PartyVoice {
  /** Not stored, and apart from those of the rooms' calls. */
  const choices = createStore(() => USUAL_CHOICES);

  const getCallId = () => {
    const { party } = store.getState();
    return party && PARTY_CALL_PREFIX + party.id;
  };
  // The null check matters: without a party there is no call id, and an absent room must not count
  // as a match.
  const isHere = () => getCallId() !== null && voice.store.getState().roomId === getCallId();

  function publish(liveParticipants = store.getState().voice.liveParticipants): void {
    const { joined, connecting, reconnecting, muted, deafened, micError, failedRoomId } = voice.store.getState();
    // Both ids can be null, so equality alone would report a failure where there was none.
    const hasFailed = failedRoomId !== null && failedRoomId === getCallId();
    const call: Partial<PartyVoiceState> = isHere()
      ? { joined, connecting: connecting || reconnecting, muted, deafened, error: micError, liveParticipants }
      : { error: hasFailed ? PARTY_CALLS.texts.joinFailed : null };
    // Later spreads win: defaults, then choices, then the call. Outside the call the flags and the
    // list fall back to their defaults, but noise suppression and volumes stay as chosen.
    const next = { ...OUTSIDE, ...choices.getState(), ...call };
    // Skips the write when no field changed, so subscribers keep the same object.
    if (!shallow(next, store.getState().voice)) store.setState({ voice: next });
  }

  function receiveParticipants(payload: unknown): void {
    const { roomId, participants } = readRecord(payload) ?? {};
    if (roomId === getCallId()) publish(normalizeParticipants(participants));
  }

  voice.store.subscribe(() => publish());
  choices.subscribe(() => publish());
  store.subscribe(({ party }, before) => {
    // The store already holds the next party or none here, so the call id has to be built from the
    // previous one.
    if (!before.party || party?.id === before.party.id) return;
    const { roomId, failedRoomId } = voice.store.getState();
    const callId = PARTY_CALL_PREFIX + before.party.id;
    if (roomId === callId) voice.leave();
    if (failedRoomId === callId) voice.clearProblem();
  });
  session.registerAbility({
    onChannel(socket) {
      socket.on('voice:room-state', receiveParticipants);
      return () => socket.off('voice:room-state', receiveParticipants);
    },
    onEnd: () => choices.setState(USUAL_CHOICES),
  });

  return {
    async joinPartyVoice() {
      const callId = getCallId();
      if (callId) await voice.join(callId, { policy: PARTY_CALLS, choices });
    },
    // The device's call may belong to a room, which the party's buttons must leave alone.
    leavePartyVoice: () => isHere() && voice.leave(),
    toggleVoiceMute: () => isHere() && voice.toggleMute(),
    toggleVoiceDeafen: () => isHere() && voice.toggleDeafen(),
    toggleNoiseSuppression: () => choices.setState(({ noiseSuppression }) => ({ noiseSuppression: !noiseSuppression })),
    // Copies the map because `publish` compares fields by reference and would miss a change made
    // in place.
    setPeerVolume: (userId, percent) =>
      choices.setState(({ peerVolumes }) => ({ peerVolumes: { ...peerVolumes, [userId]: percent } })),
  };
}
