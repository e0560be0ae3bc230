import { normalizePartyInvite, normalizePartyLobby, normalizePartyState } from '../../../protocol/media/normalizeParty';
import type { WatchPartyState } from '../../../protocol/media/party';
import { readRecord, readText } from '../../../protocol/untrusted';
import { takePartyState } from './membership';
import { receiveChatLine } from './partyChat';
import type { PartyContext } from './partyContext';
import { NO_PARTY } from './partyState';
import { PARTY_ROOMS_PATH } from './partyStatus';
import { isDoubtful } from './serverClock';

/** Each check sends a state to all members, which may be late for another one. */
const CLOCK_CHECK_INTERVAL_MS = 10_000;
const SLEEP_MS = 500;

/** Keeps the open party as the server has it, also after a gap in the connection. */
export function followPartyEvents(context: PartyContext): void {
  const { session, store, channel, now } = context;
  const { visibility, clock } = session.environment;
  let clockCheckedAt = 0;
  /** Between the device's clock and ours, which stands still while the device sleeps. */
  let distanceMs = 0;

  /** An equal `seq` is applied: members and queue change without it. */
  function accept(state: WatchPartyState, askedAtMs?: number): void {
    const { party: open, userId } = store.getState();
    if (open?.id !== state.party.id || state.party.playback.seq < open.playback.seq) return;
    // The user has left it on another device.
    if (!state.party.members.some((member) => member.userId === userId)) store.setState(NO_PARTY);
    else store.setState(takePartyState(state, store.getState(), { askedAtMs, receivedAtMs: now() }));
  }

  function subscribe(): void {
    if (!channel.isConnected()) return;
    const askedAtMs = now();
    distanceMs = clock.now() - askedAtMs;
    channel.emit('wp:join-socket', {}, (answer) => {
      const state = answer.ok ? normalizePartyState(answer) : null;
      if (state?.party.chat) store.setState({ chat: state.party.chat });
      if (state) accept(state, askedAtMs);
      if (answer.ok === false) void dropIfLeft(readText(answer.error));
    });
  }

  /** A refusal may be a passing fault of the server. The lobby tells whether the party was left on another device. */
  async function dropIfLeft(reason: string): Promise<void> {
    const { party } = store.getState();
    const answer = await session.environment.server.apiFetch(PARTY_ROOMS_PATH).catch(() => null);
    if (!answer || store.getState().party !== party) return;
    if (normalizePartyLobby(answer).rooms.some(({ id }) => id === party?.id)) return;
    store.setState({ ...NO_PARTY, notice: reason ? { kind: 'err', text: reason } : null });
  }

  function receiveState(payload: unknown): void {
    const state = normalizePartyState(payload);
    if (!state) return;
    const reading = { serverNowMs: state.serverNowMs, receivedAtMs: now() };
    if (state.serverNowMs > 0 && isDoubtful(store.getState().serverClock, reading)) checkClock();
    accept(state);
  }

  function checkClock(): void {
    if (Math.abs(now() - clockCheckedAt) < CLOCK_CHECK_INTERVAL_MS) return;
    clockCheckedAt = now();
    subscribe();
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

  /** After a short sleep the connection still stands, and nothing else would tell that the others have gone on. */
  function checkSleep(): void {
    if (Math.abs(clock.now() - now() - distanceMs) > SLEEP_MS) subscribe();
  }

  const receiveChat = (payload: unknown) => receiveChatLine(context, payload);

  store.subscribe(({ party }, before) => {
    if (party?.id !== before.party?.id) subscribe();
  });
  visibility.subscribe(checkSleep);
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
