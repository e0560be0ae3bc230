/*
 * Lets the user create, join, leave and close parties, and keeps the store's open party in step
 * with what the server answered. Creating and joining both run through `open`, which turns the
 * answer into store state with `takePartyState`; states that arrive as events take the same way
 * in. Leaving and closing clear the store first and tell the server around it, while `withdraw`
 * keeps the party's id in `leavingIds`. `openings` and `openingId` are shared by these paths and
 * decide whose late answer may still touch the store.
 */
import { normalizePartyLobby, normalizePartyState } from '../../../protocol/media/normalizeParty';
import { type ControlMode, MAX_PARTY_NAME_LENGTH, type WatchPartyState } from '../../../protocol/media/party';
import { readRecord, readText } from '../../../protocol/untrusted';
import { describeError, Failure, judge } from '../../core/failure';
import { createIdempotent } from '../../core/tools/idempotent';
import { createLatest } from '../../core/tools/latest';
import { createRepeater } from '../../core/tools/repeat';
import type { PartyMembership } from './partyClient';
import type { PartyContext } from './partyContext';
import { NO_PARTY, type PartyState } from './partyState';
import { PARTY_ROOMS_PATH, partyStatusOf } from './partyStatus';
import { readClock, type TimeReading } from './serverClock';

const FAILURES = {
  create: { refused: 'Не удалось создать комнату', unreachable: 'Ошибка создания комнаты' },
  join: { refused: 'Не удалось войти в комнату', unreachable: 'Ошибка входа в комнату' },
  invite: { refused: 'Не удалось отправить приглашение', unreachable: 'Ошибка отправки приглашения' },
};

/**
 * Encoding keeps the id within one path segment: `a/b` becomes `a%2Fb` and can't reach another
 * route.
 */
const pathOf = (partyId: string) => `${PARTY_ROOMS_PATH}/${encodeURIComponent(partyId)}`;

/** What a state from the server changes in the store. */
export function takePartyState(
  { party, serverNowMs }: WatchPartyState,
  { serverClock }: PartyState,
  times: Omit<TimeReading, 'serverNowMs'>,
): Partial<PartyState> {
  const { chat: _chat, ...record } = party;
  // The chat stays out, so a caller that wants its lines sets them itself. A `serverNowMs` of 0
  // spreads `false`, which adds no key, and the clock reading in the store stays as it was.
  return {
    party: record,
    ...(serverNowMs > 0 && { serverClock: readClock(serverClock, { serverNowMs, ...times }) }),
  };
}

export function createMembership({ session, store, channel, now, showError }: PartyContext): PartyMembership {
  const { server, clock } = session.environment;
  const { loadPartyRooms, store: status } = partyStatusOf(session);
  /** Its traces are the parties that were there before. */
  const onlyOnce = createIdempotent<readonly string[]>();
  /** The last request to open a party wins; signing out cancels it. */
  const openings = createLatest();
  /** The party that is being opened, unless it is a new one. */
  let openingId = '';
  session.registerAbility({
    onEnd: () => {
      openings.cancel();
      openingId = '';
    },
  });

  /** Whether the server agreed. The party is open then, unless another one was asked for meanwhile. */
  async function open(partyId: string, ask: () => Promise<object>, texts: typeof FAILURES.join): Promise<boolean> {
    const { isLatest } = openings.begin();
    openingId = partyId;
    store.setState({ notice: null });
    const askedAtMs = now();
    try {
      const answer = await ask();
      const receivedAtMs = now();
      const state = normalizePartyState(answer);
      if (!state) throw new Failure(readText(readRecord(answer)?.error));
      // Still `true`, because the server did agree; the store belongs to the later request.
      if (!isLatest()) return true;
      const change = takePartyState(state, store.getState(), { askedAtMs, receivedAtMs });
      // The old party has to go before the new one is stored: `dropParty` emits with the id that
      // the store holds, and would otherwise leave the party just opened.
      dropParty();
      store.setState({ ...change, chat: state.party.chat ?? [] });
      return true;
    } catch (error) {
      if (isLatest()) showError(describeError(error, texts));
      return false;
    } finally {
      // After a newer `begin`, `openingId` already names the newer party and must stay.
      if (isLatest()) openingId = '';
      void loadPartyRooms();
    }
  }

  const join = (partyId: string) => server.apiFetch(`${pathOf(partyId)}/join`, undefined, 'POST');

  function create(name: string, controlMode: ControlMode): Promise<object> {
    const { userId } = store.getState();
    return onlyOnce<object>({
      wanted: JSON.stringify([userId, name, controlMode]),
      trace: status.getState().rooms.map(({ id }) => id),
      make: () => server.apiFetch(PARTY_ROOMS_PATH, { name, controlMode }, 'POST'),
      find: async ([before = []]) => {
        const { rooms } = normalizePartyLobby(await server.apiFetch(PARTY_ROOMS_PATH));
        // Looks for a room made by a request whose answer was lost: the same name, cut to the
        // limit, and an id that the trace lacks. With the trace `[a]` and rooms `a` and `b` of
        // that name, `b` is taken.
        const isWanted = (room: (typeof rooms)[number]) =>
          room.name === name.slice(0, MAX_PARTY_NAME_LENGTH) && !before.includes(room.id);
        const made = rooms.find(isWanted);
        const answer = made && (await join(made.id));
        // Somebody else may have made a room of that name, so only one hosted by this user counts.
        return normalizePartyState(answer)?.party.hostUserId === userId ? answer : undefined;
      },
    });
  }

  /** On this device only. Players, voice and uploads follow the store. */
  function dropParty(): string | undefined {
    const partyId = store.getState().party?.id;
    // Without a connection `emit` would keep the event until the next one, so it isn't called.
    if (channel.isConnected()) channel.emit('wp:leave-socket', {});
    store.setState(NO_PARTY);
    return partyId;
  }

  /** Until it is over, the lobby doesn't offer the party that somebody has just left. */
  async function withdraw(partyId: string, request: Promise<unknown>): Promise<void> {
    store.setState(({ leavingIds }) => ({ leavingIds: [...leavingIds, partyId] }));
    // `request` must not reject, or the id would stay in `leavingIds`. Both callers catch
    // beforehand.
    await request;
    // The rooms are loaded anew before the id is released; otherwise the old list could offer the
    // party again.
    await loadPartyRooms();
    store.setState(({ leavingIds }) => ({ leavingIds: leavingIds.filter((id) => id !== partyId) }));
  }

  /** Repeated until the server has heard of it: a host who is gone for good would leave the others without control. */
  async function sendLeave(partyId: string): Promise<void> {
    const { userId } = store.getState();
    const leave = async () => {
      // Checked before each attempt: after a change of user, or when the same party has been
      // opened again, a late leave would hit the wrong membership.
      const now = store.getState();
      if (now.userId === userId && now.party?.id !== partyId)
        await server.apiFetch(`${pathOf(partyId)}/leave`, undefined, 'POST');
    };
    const repeater = createRepeater(clock, (error) => judge(error) !== 'refused');
    await repeater.run(leave).catch(() => undefined);
  }

  return {
    async createParty() {
      const { creating, newPartyName, newPartyMode, userId } = store.getState();
      if (creating) return;
      // Set before the first `await`, so a second call finds it and returns. `open` turns a failed
      // request into `false`, so the flag is still cleared below unless the user has changed.
      store.setState({ creating: true });
      const name = newPartyName.trim() || `Кинозал ${session.store.getState().user?.displayName ?? ''}`;
      const isCreated = await open('', () => create(name, newPartyMode), FAILURES.create);
      const now = store.getState();
      if (now.userId !== userId) return;
      // By then the next name may stand there.
      const isDone = isCreated && now.newPartyName === newPartyName;
      store.setState({ creating: false, ...(isDone && { newPartyName: '' }) });
    },
    async joinParty(id) {
      const partyId = id.trim();
      if (partyId && partyId !== store.getState().party?.id && partyId !== openingId)
        await open(partyId, () => join(partyId), FAILURES.join);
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
      if (partyId) await withdraw(partyId, sendLeave(partyId));
    },
    async closeParty() {
      const partyId = dropParty();
      if (!partyId) return;
      const { isLatest } = openings.join();
      const closing = server.apiFetch(pathOf(partyId), undefined, 'DELETE').catch((error) => {
        const failed = 'Не удалось закрыть комнату';
        if (isLatest()) showError(describeError(error, { refused: failed, unreachable: failed }));
      });
      await withdraw(partyId, closing);
    },
  };
}
