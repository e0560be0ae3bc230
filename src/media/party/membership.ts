import { normalizePartyState } from '../../../protocol/media/normalizeParty';
import type { WatchPartyState } from '../../../protocol/media/party';
import { readRecord, readText } from '../../../protocol/untrusted';
import { describeError, Failure } from '../../core/failure';
import { createLatest } from '../../core/tools/latest';
import type { PartyMembership } from './partyClient';
import type { PartyContext } from './partyContext';
import { NO_PARTY, type PartyState } from './partyState';
import { PARTY_ROOMS_PATH, partyStatusOf } from './partyStatus';

const FAILURES = {
  create: { refused: 'Не удалось создать комнату', unreachable: 'Ошибка создания комнаты' },
  join: { refused: 'Не удалось войти в комнату', unreachable: 'Ошибка входа в комнату' },
  invite: { refused: 'Не удалось отправить приглашение', unreachable: 'Ошибка отправки приглашения' },
};

const pathOf = (partyId: string) => `${PARTY_ROOMS_PATH}/${encodeURIComponent(partyId)}`;

/** What a state from the server changes in the store, when it arrives at that time of the local clock. */
export function takePartyState({ party, serverNowMs }: WatchPartyState, localNow: number): Partial<PartyState> {
  const { chat: _chat, ...record } = party;
  return { party: record, ...(serverNowMs > 0 && { serverClockOffset: serverNowMs - localNow }) };
}

export function createMembership({ session, store, channel, showError }: PartyContext): PartyMembership {
  const { server, clock } = session.environment;
  const { loadPartyRooms } = partyStatusOf(session);
  /** The last request to open a party wins; signing out cancels it. */
  const openings = createLatest();
  session.registerAbility({ onEnd: openings.cancel });

  /** Whether the party is open now. */
  async function open(path: string, body: object | undefined, texts: typeof FAILURES.join): Promise<boolean> {
    const { isLatest } = openings.begin();
    store.setState({ notice: null });
    try {
      const answer = await server.apiFetch(path, body, 'POST');
      if (!isLatest()) return false;
      const state = normalizePartyState(answer);
      if (!state) throw new Failure(readText(readRecord(answer)?.error));
      dropParty();
      store.setState({ ...takePartyState(state, clock.now()), chat: state.party.chat ?? [] });
      return true;
    } catch (error) {
      if (isLatest()) showError(describeError(error, texts));
      return false;
    } finally {
      void loadPartyRooms();
    }
  }

  /** On this device only. Players, voice and uploads follow the store. */
  function dropParty(): string | undefined {
    const partyId = store.getState().party?.id;
    if (channel.isConnected()) channel.emit('wp:leave-socket', {});
    store.setState(NO_PARTY);
    return partyId;
  }

  return {
    async createParty() {
      const { creating, newPartyName, newPartyMode } = store.getState();
      if (creating) return;
      store.setState({ creating: true });
      const name = newPartyName.trim() || `Кинозал ${session.store.getState().user?.displayName ?? ''}`;
      const isOpen = await open(PARTY_ROOMS_PATH, { name, controlMode: newPartyMode }, FAILURES.create);
      store.setState({ creating: false, ...(isOpen && { newPartyName: '' }) });
    },
    async joinParty(id) {
      const partyId = id.trim();
      if (partyId && partyId !== store.getState().party?.id)
        await open(`${pathOf(partyId)}/join`, undefined, FAILURES.join);
    },
    async declineInvite(partyId) {
      // An invitation that is still there shows in the list.
      await server.apiFetch(`${pathOf(partyId)}/decline`, undefined, 'POST').catch(() => undefined);
      await loadPartyRooms();
    },
    async inviteFriendToParty(targetUserId) {
      const { party } = store.getState();
      if (!party) return;
      const notice = await server.apiFetch(`${pathOf(party.id)}/invite`, { targetUserId }).then(
        () => ({ kind: 'ok', text: 'Приглашение отправлено другу!' }) as const,
        (error) => ({ kind: 'err', text: describeError(error, FAILURES.invite) }) as const,
      );
      if (store.getState().party?.id === party.id) store.setState({ notice });
    },
    async leaveParty() {
      const partyId = dropParty();
      if (!partyId) return;
      // A party that wasn't left shows in the list.
      await server.apiFetch(`${pathOf(partyId)}/leave`, undefined, 'POST').catch(() => undefined);
      await loadPartyRooms();
    },
    async closeParty() {
      const partyId = dropParty();
      if (!partyId) return;
      const { isLatest } = openings.join();
      await server.apiFetch(pathOf(partyId), undefined, 'DELETE').catch((error) => {
        const failed = 'Не удалось закрыть комнату';
        if (isLatest()) showError(describeError(error, { refused: failed, unreachable: failed }));
      });
      await loadPartyRooms();
    },
  };
}
