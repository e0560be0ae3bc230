/*
 * Assembles the party client for one session. A single store and channel go into a shared context,
 * from which the groups of actions are made and spread into one client object. Watchers then
 * follow the same context and keep notices, reports and the summary up to date. The client is
 * published as the status store's handle, pauses for room calls where the layout wants it, and is
 * reset when the session ends.
 */
import { createStore } from 'zustand/vanilla';
import { isInRoomCall } from '../../calls/session/callState';
import type { Layout } from '../../core/layoutChoice';
import type { Session } from '../../core/session/session';
import { createRights } from './commands';
import { reportDeadTracks } from './deadTracks';
import { createMembership } from './membership';
import { clearOutdatedNotices } from './outdatedNotices';
import { createPartyChannel } from './partyChannel';
import { sendPartyChat } from './partyChat';
import type { PartyClient } from './partyClient';
import type { PartyContext, PartyParts } from './partyContext';
import { followPartyEvents } from './partyEvents';
import { createPlayback } from './partyPlayback';
import { createQueue } from './partyQueue';
import { INITIAL_PARTY_STATE } from './partyState';
import { partyStatusOf } from './partyStatus';
import { createPartyVoice } from './partyVoice';
import { publishSummary } from './summary';
import { announceUnseenErrors } from './unseenErrors';

/**
 * `satisfies` makes the compiler demand a choice for every layout, so a new one can't be forgotten
 * here.
 */
const PAUSES_FOR_CALL = { compact: true, wide: false } satisfies Record<Layout, boolean>;

export function createPartyClient(session: Session, parts: PartyParts): PartyClient {
  const store = createStore(() => INITIAL_PARTY_STATE);
  const status = partyStatusOf(session);
  // Every part receives this same object, so they all see one store and send over one channel.
  const context: PartyContext = {
    ...parts,
    session,
    store,
    channel: createPartyChannel(session, store),
    showError: (text) => store.setState({ notice: { kind: 'err', text } }),
  };
  // Later spreads win, so two groups must not use the same name for an action.
  const client: PartyClient = {
    store,
    ...createMembership(context),
    ...createRights(context),
    ...createQueue(context),
    ...createPlayback(context),
    ...createPartyVoice(context),
    loadPartyRooms: status.loadPartyRooms,
    followLobby: status.followLobby,
    sendPartyChat: () => sendPartyChat(context),
    // Opening the chat tab also marks its messages as seen, in the same update. Other changes
    // leave the mark alone.
    setView: (change) => store.setState({ ...change, ...(change.compactTab === 'chat' && { hasNewChat: false }) }),
    clearSuccessNotice() {
      // Errors stay, since only a notice of kind "ok" is cleared.
      if (store.getState().notice?.kind === 'ok') store.setState({ notice: null });
    },
  };

  followPartyEvents(context);
  clearOutdatedNotices(context);
  announceUnseenErrors(context);
  reportDeadTracks(context);
  publishSummary(context);
  // Comes after the watchers are attached, so whoever picks up the handle gets a client that is
  // already being followed.
  status.store.setState({ handle: client });
  parts.voice.store.subscribe((call, before) => {
    // Comparing the room IDs picks out the start: further updates within the same call don't pause
    // again, so a person may resume playing during it. Moving straight into another room's call
    // counts as a new start.
    const hasBegun = isInRoomCall(call) && call.roomId !== before.roomId;
    // The layout is read when the call begins, so a change of policy since the client was made is
    // respected.
    if (hasBegun && PAUSES_FOR_CALL[session.getPolicy().layout]) client.pauseIfPlaying();
  });
  session.registerAbility({
    onChannel: (_channel, user) => void store.setState({ userId: user.id }),
    // The party isn't left on the server: it will be in the lobby at the next sign-in.
    onEnd: () => store.setState(INITIAL_PARTY_STATE),
  });
  return client;
}
