import { LogIn } from 'lucide-react';
import { createStore, type StoreApi } from 'zustand/vanilla';
import { normalizePartyInvite, normalizePartyLobby } from '../../../protocol/media/normalizeParty';
import type { ControlMode, WatchPartyInvite, WatchPartyLobby } from '../../../protocol/media/party';
import { readRecord } from '../../../protocol/untrusted';
import type { Layout } from '../../core/layoutChoice';
import { perSession } from '../../core/session/perSession';
import type { Session } from '../../core/session/session';
import { coalesced } from '../../core/tools/coalesced';
import { showNotice, showStandingNotice, withdrawNotice } from '../../widgets/notices/notices';
import { partyScreen } from './stage/partyScreen';

export interface ActivePartySummary {
  id: string;
  name: string;
  hostUserId: string;
  controlMode: ControlMode;
  playing: boolean;
  trackTitle: string;
  memberCount: number;
  voiceCount: number;
  pauseRequestedCount: number;
}

export interface WatchPartyControlHandle {
  leaveParty(): void;
  /** Without control it asks the host for a pause, or withdraws the request. */
  togglePlayPause(): void;
  /** Without control only this device pauses, until the shared record changes. */
  pauseIfPlaying(): void;
}

export interface PartyStatusState extends WatchPartyLobby {
  /** Until the first attempt has ended. */
  lobbyLoading: boolean;
  /** Null while no party is open. It keeps its identity until a field changes. */
  summary: ActivePartySummary | null;
  /** Null until the party's code is loaded. */
  handle: WatchPartyControlHandle | null;
}

/** What the shells know of parties without loading the rest. */
export interface PartyStatus {
  readonly store: StoreApi<PartyStatusState>;
  /** A failure keeps the lists. */
  loadPartyRooms(): Promise<void>;
  /** Loads the lists, and again whenever a party changes, until the returned function is called. */
  followLobby(): () => void;
}

export const PARTY_ROOMS_PATH = '/api/watch-party/rooms';

/** Afterwards the invitation waits in the lobby. */
const INVITATION_SHOWN_MS = 10_000;

const NOTHING_LOADED = { rooms: [], invites: [], lobbyLoading: true };

const INVITATION_POLICIES = {
  compact: { notifies: false, toast: (inviter, party) => `🎬 ${inviter} позвал(а) в «${party}»` },
  wide: {
    notifies: true,
    toast: (inviter, party) => `🎬 ${inviter} пригласил(а) в комнату «${party}» (вкладка Приложения)`,
  },
} satisfies Record<Layout, { notifies: boolean; toast(inviter: string, party: string): string }>;

/** From the first call on it follows the invitations and announces them. */
export const partyStatusOf = perSession(createPartyStatus);

function createPartyStatus(session: Session): PartyStatus {
  const store = createStore<PartyStatusState>(() => ({ ...NOTHING_LOADED, summary: null, handle: null }));
  const { server } = session.environment;
  let openLobbies = 0;

  /** A burst of events costs two requests, and no old answer replaces a newer one. */
  const loadPartyRooms = coalesced(async () => {
    const token = server.getAuthToken();
    const answer = await (token ? server.apiFetch(PARTY_ROOMS_PATH).catch(() => null) : null);
    if (!token || token !== server.getAuthToken()) return;
    store.setState({ ...(answer && normalizePartyLobby(answer)), lobbyLoading: false });
  });

  // Joined, declined, or the party is over.
  store.subscribe(({ invites }, before) => {
    if (invites === before.invites) return;
    const left = new Set(invites.map(({ id }) => id));
    const over = before.invites.map(({ id }) => id).filter((id) => !left.has(id));
    for (const id of over) withdrawNotice(id);
    session.environment.closeNotifications(({ invitationId = '' }) => over.includes(invitationId));
  });

  session.registerAbility({
    onChannel(channel) {
      const reload = () => void loadPartyRooms();
      /** Every member gets each change. Only a lobby shows it, unless an invitation was accepted on another device. */
      const receiveState = (payload: unknown) => {
        const id = readRecord(readRecord(payload)?.party)?.id;
        if (openLobbies > 0 || store.getState().invites.some((invite) => invite.id === id)) reload();
      };
      const receiveInvite = (invite: unknown) => {
        reload();
        announceInvite(session, normalizePartyInvite(invite));
      };
      channel.on('connect', reload).on('wp:closed', reload);
      channel.on('wp:invite', receiveInvite).on('wp:state', receiveState);
      if (channel.connected) reload();
      return () => {
        channel.off('connect', reload).off('wp:closed', reload);
        channel.off('wp:invite', receiveInvite).off('wp:state', receiveState);
      };
    },
    onEnd: () => store.setState(NOTHING_LOADED),
  });

  function followLobby(): () => void {
    openLobbies += 1;
    void loadPartyRooms();
    return () => {
      openLobbies -= 1;
    };
  }

  return { store, loadPartyRooms, followLobby };
}

/** Also before the party's code is loaded. */
export function joinParty(partyId: string): void {
  import('./watchParty').then(
    ({ watchParty }) => watchParty.joinParty(partyId),
    () => showNotice('Не удалось открыть Кинозал. Проверьте соединение', 'error'),
  );
}

function announceInvite(session: Session, invite: WatchPartyInvite): void {
  const { partyId, inviterId, inviterName, hostName, partyName } = invite;
  const { visibility, notify } = session.environment;
  const policy = INVITATION_POLICIES[session.getPolicy().layout];
  const name = partyName || 'Кинозал';
  const run = () => {
    partyScreen.getState().onRequestOpen();
    // Some servers don't name the party: there it is in the lobby.
    if (partyId) joinParty(partyId);
  };
  showStandingNotice({
    kind: 'invitation',
    id: partyId,
    text: policy.toast(inviterName || 'Друг', name),
    tone: 'info',
    action: { icon: LogIn, label: 'Войти в комнату', run },
    shownMs: INVITATION_SHOWN_MS,
  });
  if (!policy.notifies || visibility.isFocused() || inviterId === session.store.getState().user?.id) return;
  const body = `${inviterName || hostName || 'Друг'} зовёт в «${name}»`;
  notify({ title: '🎬 Приглашение в Кинозал', body, type: 'message', invitationId: partyId });
}
