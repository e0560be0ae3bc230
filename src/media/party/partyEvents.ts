import { normalizePartyInvite, normalizePartyState } from '../../../protocol/media/normalizeParty';
import type { WatchPartyState } from '../../../protocol/media/party';
import { readRecord } from '../../../protocol/untrusted';
import { receiveChatLine } from './chat';
import type { PartyContext } from './context';
import { takePartyState } from './membership';
import { partyStatusOf } from './partyStatus';
import { NO_PARTY } from './state';

/** Keeps the open party as the server has it, also after a gap in the connection. */
export function followPartyEvents(context: PartyContext): void {
  const { session, store, channel } = context;
  const { loadPartyRooms } = partyStatusOf(session);

  /** An equal `seq` is applied: members and queue change without it. */
  function accept(state: WatchPartyState): void {
    const { party: open, userId } = store.getState();
    if (open?.id !== state.party.id || state.party.playback.seq < open.playback.seq) return;
    // The user has left it on another device.
    if (!state.party.members.some((member) => member.userId === userId)) store.setState(NO_PARTY);
    else store.setState(takePartyState(state, session.surroundings.clock.now()));
  }

  function subscribe(): void {
    if (!channel.isConnected()) return;
    channel.emit('wp:join-socket', {}, (answer) => {
      const state = answer.ok ? normalizePartyState(answer) : null;
      if (state?.party.chat) store.setState({ chat: state.party.chat });
      if (state) accept(state);
    });
  }

  function receiveState(payload: unknown): void {
    const state = normalizePartyState(payload);
    if (!state) return;
    accept(state);
    void loadPartyRooms();
  }

  function receiveInvite(payload: unknown): void {
    const { inviterName, partyName } = normalizePartyInvite(payload);
    const text = `🎬 ${inviterName || 'Друг'} пригласил(а) вас в комнату «${partyName || 'Просмотр'}»`;
    store.setState({ notice: { kind: 'ok', text } });
  }

  function receiveClosed(payload: unknown): void {
    const { party } = store.getState();
    if (!party || party.id !== readRecord(payload)?.partyId) return;
    store.setState({ ...NO_PARTY, notice: { kind: 'err', text: 'Комната была закрыта хостом' } });
  }

  const receiveChat = (payload: unknown) => receiveChatLine(context, payload);

  store.subscribe(({ party }, before) => {
    if (party?.id !== before.party?.id) subscribe();
  });
  session.registerAbility({
    onChannel(socket) {
      socket.on('connect', subscribe).on('wp:state', receiveState).on('wp:chat:message', receiveChat);
      socket.on('wp:invite', receiveInvite).on('wp:closed', receiveClosed);
      return () => {
        socket.off('connect', subscribe).off('wp:state', receiveState).off('wp:chat:message', receiveChat);
        socket.off('wp:invite', receiveInvite).off('wp:closed', receiveClosed);
      };
    },
  });
}
