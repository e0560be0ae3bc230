/*
 * Builds one session: it creates the parts, hands each the others it needs, and returns a flat
 * object whose members mostly point straight at the parts' own methods. Server events run from the
 * channel to the reader and on to apply, which computes the next state, stores it and then runs
 * the effects. The parts share the store and the core object. A change of person goes through
 * setSessionUser, which takes the store, keyring, saved user, drafts, outbox and channel along in
 * a fixed order. Some callbacks name parts that are created further down, so they may run only
 * once construction is over.
 */
import { createStore } from 'zustand/vanilla';
import type { OwnUser } from '../../../../protocol/records';
import { normalizeOwnUser } from '../../../../protocol/user';
import { createListeners } from '../../tools/listeners';
import { createKeyedMutex } from '../../tools/mutex';
import { createAbilities } from '../abilities';
import { createAccount } from '../account/account';
import { storedUser } from '../account/storedUser';
import { createChannel } from '../channel';
import { createDraftStore } from '../drafts';
import type { Environment } from '../environment';
import { isSettled } from '../events/announcements';
import { applyEvent } from '../events/applyEvent';
import { createFileStore } from '../files';
import { createJournal } from '../journal';
import { createKeyring } from '../keys/createKeyring';
import { createKeyRotation } from '../keys/rotation';
import { createKeySharing } from '../keys/sharing';
import type { LayoutPolicy } from '../layoutPolicy';
import { createMessageOperations } from '../messages/messageOperations';
import { createOpenRoomActions } from '../messages/openRoom';
import { createOutbox } from '../messages/outbox';
import { createReactionActions } from '../messages/reactions';
import { createSending } from '../messages/sending';
import { bringBackTexts } from '../messages/strayTexts';
import { createUploadFile } from '../messages/uploadFile';
import { answerOtherPages } from '../otherPages';
import { changeOwnRecord } from '../ownRecord';
import { createFriendActions } from '../people/friends';
import { createRetries } from '../retries';
import { createPreviews } from '../rooms/previews';
import { createRoomList } from '../rooms/roomList';
import { createRoomOperations } from '../rooms/roomOperations';
import { createServerRecords } from '../serverRecords';
import type { MessageChange, Session } from '../session';
import type { KeptAtLogout, SessionCore } from '../sessionContext';
import type { SessionEvent } from '../sessionEvent';
import { signedOut } from '../sessionState';
import { createConnectionLife } from './connection';
import { createEffects } from './effects';
import { createEventReader } from './reader';
import { createServerChange } from './serverChange';

/** Puts a session together. Each part lives in a file of its own; here stands only who knows whom. */
export function createSession(platform: Environment, firstPolicy: LayoutPolicy): Session {
  const records = createServerRecords(platform.storage, platform.server);
  // From here on the storage is the one that records hands out, not the platform's own. A part
  // given platform.storage directly would bypass it.
  const environment: Environment = { ...platform, storage: records.storage };
  const { storage, pages, server, visibility, shell } = environment;
  // Replaced by setPolicy while the session runs. Parts must ask getPolicy each time they need it,
  // since a copy kept by a part would go stale.
  let policy = firstPolicy;
  const store = createStore(() => signedOut);
  const messageChanges = createListeners<MessageChange>();
  const memberChanges = createListeners<string>();
  const abilities = createAbilities();
  const drafts = createDraftStore({
    storage,
    draftKeepsReply: () => policy.draftKeepsReply,
    tellPages: pages.tell,
  });

  // The callbacks name connection, reader and account, which are constants declared below. The
  // arrow functions put off the lookup until the call; passing connection.connected itself here
  // would throw, because the constant has no value yet.
  const channel = createChannel(environment, {
    onOpen: (opened, user) => {
      connection.opened();
      abilities.channelOpened(opened, user);
    },
    // Closing runs in the reverse order of opening: the abilities hear of it first, then the
    // connection. A mere disconnect reaches the connection alone.
    onClose: () => {
      abilities.channelCloses();
      connection.disconnected();
    },
    onConnect: (opened) => connection.connected(opened),
    onDisconnect: () => connection.disconnected(),
    onEvent: (name, payload) => reader.receive(name, payload),
    onRefused: () => account.sessionRefused(),
  });

  // apply and setSessionUser are function declarations, so they can be used here above their text.
  // The room list is a constant created later and is therefore reached only through arrow
  // functions.
  const core: SessionCore = {
    environment,
    store,
    keyring: createKeyring(environment, { onRoomsOutdated: () => void rooms.loadRooms() }),
    channel,
    journal: createJournal(),
    inRoomOrder: createKeyedMutex(),
    getPolicy: () => policy,
    setSessionUser,
    // Lays the patch over the present user and returns whoever the store holds afterwards. If "a"
    // is signed in and the merged record has the id "b", nothing is saved and the caller gets "a"
    // back.
    mergeSessionUser: (patch) => {
      const { user } = store.getState();
      const merged = user && normalizeOwnUser(patch, user);
      // An answer to somebody who has signed out since is no change of this person.
      if (merged && merged.id === user.id) setSessionUser(merged);
      return store.getState().user;
    },
    patchRoom: (roomId, patch) => void apply({ kind: 'room:patched', roomId, patch }),
    fetchRooms: () => rooms.fetchRooms(),
    loadRooms: () => rooms.loadRooms(),
    // Unlike loadRooms this one does not reject: whoever awaits it goes on after a failed load,
    // with the list as it was.
    reloadRooms: () => rooms.loadRooms().catch(() => undefined),
    retries: createRetries(environment.clock),
    notice: environment.showError,
    apply,
  };

  // The order of these lines matters where a part is passed as a value: sharing and rotation come
  // before roomOperations, openRoom before messageOperations and previews, outbox before sending.
  // The room list comes before outbox and may therefore name it only inside a callback.
  const sharing = createKeySharing(core);
  const rotation = createKeyRotation(core);
  const files = createFileStore(core);
  const rooms = createRoomList(core, {
    onUpToDate: () => outbox.roomsKnown(),
    onLoaded: () => void sharing.shareRoomKeys(),
  });
  const roomOperations = createRoomOperations(core, rooms, { ...sharing, ...rotation });
  const friends = createFriendActions(core, rooms.readRoom);
  const openRoom = createOpenRoomActions(core);
  const messageOperations = createMessageOperations(core, openRoom.fetchSingleMessage);
  const previews = createPreviews(core, openRoom.fetchSingleMessage);
  const outbox = createOutbox(core, drafts);
  const sending = createSending(core, outbox, createUploadFile(core, files));
  const reactions = createReactionActions(core);
  const reader = createEventReader(core, { rooms, outbox, reactions });
  const account = createAccount(core, { hasDrafts: drafts.hasDrafts, stop: signOff, forget });
  const connection = createConnectionLife(core, { account, friends, openRoom, outbox, rotation });
  const serverChange = createServerChange(core, account, records);
  const runEffect = createEffects(core, {
    abilities,
    drafts,
    openRoom,
    friends,
    sharing,
    emitMessageChange: messageChanges.emit,
    emitMembersChange: memberChanges.emit,
    endSession: (notice) => account.logout(notice, 'sealed messages'),
  });
  // Also tells whether the session has been started: an empty list means it has not.
  let endSubscriptions: (() => void)[] = [];

  // There is no await between reading the state and storing the next one, so two events cannot
  // compute from the same state and lose a change. The promise settles after the effects, which is
  // what holds back the next event of a room; it rejects if an effect does, though the state is
  // stored by then.
  async function apply(event: SessionEvent): Promise<void> {
    // What was still on its way when somebody signed out.
    if (!store.getState().user) return;
    // Gathers what the event handling needs from outside the state, and is journaled with the
    // event. On a native shell in the foreground, "rooms:loaded" still gives isShellAsleep true,
    // while "message:new" gives false; outside a native shell it is false for both.
    const moment = {
      isForeground: visibility.isForeground(),
      isFocused: visibility.isFocused(),
      // What a loaded list brings has happened while the app slept.
      isShellAsleep: shell.isNative && (event.kind === 'rooms:loaded' || !visibility.isForeground()),
      isInCall: abilities.isInCall,
      isDeclined: abilities.isDeclined,
    };
    const { state, effects } = applyEvent(store.getState(), event, policy, moment);
    // Stored before the effects run, because some of them read the store and must find the new
    // state there.
    store.setState(state);
    core.journal.note({ event, moment });
    await Promise.all(effects.map(runEffect));
  }

  // Knows three cases. From nobody to "a" everything below runs; from "a" to "a" with a new name
  // only the store, the keyring and the saved user change; null does the same three and closes the
  // channel.
  function setSessionUser(user: OwnUser | null): void {
    const before = store.getState().user;
    if (user && !before) records.sessionBegins(user.id);
    store.setState({ user });
    core.keyring.setUser(user);
    storedUser(storage).save(user);
    if (!user) channel.close();
    // Without this return, each small change to the person's own record would load drafts and
    // outbox again and reopen the channel.
    if (!user || user.id === before?.id) return;

    // Drafts are loaded before stray texts are brought back into them, and the channel opens last,
    // so that its events find drafts and outbox already loaded for this person.
    drafts.loadDrafts(user.id);
    bringBackTexts(records.strayRecords(user.id), user.id, storage, drafts);
    outbox.load(user.id);
    channel.open(user);
    // The list need not wait for the channel, which takes longer to open.
    void connection.refresh();
  }

  // Ends work in progress, for a sign-out as well as for dispose. Clearing data is the task of
  // forget.
  function stop(): void {
    core.retries.stop();
    abilities.end();
    sending.stopUploads();
  }

  function signOff(): void {
    // First: the abilities cancel what is on its way, and that lies on the device for the next sign-in.
    outbox.load(null);
    stop();
  }

  // Must run while the store still holds the user, whose id records.forget needs. "nothing" erases
  // drafts and records, "everything" neither, and a value in between, such as "sealed messages",
  // only the drafts.
  function forget(kept: KeptAtLogout): void {
    if (kept !== 'everything') drafts.eraseDrafts();
    if (kept === 'nothing') records.forget(store.getState().user?.id ?? '');
    outbox.leaveBehind(kept);
    drafts.loadDrafts(null);
    friends.forgetRequests();
    reader.forget();
    files.reset();
    // Resets all but the user, who is left to setSessionUser, since clearing the user there also
    // closes the channel.
    store.setState(({ user }) => ({ ...signedOut, user }));
  }

  // Most methods are handed on without their part, so they must not rely on "this": it would be
  // the session object here.
  return {
    store,
    drafts,
    environment,
    getPolicy: () => policy,
    // Recomputes nothing: the state stays as it is, and the next event is applied under the new
    // policy.
    setPolicy: (next) => {
      policy = next;
    },
    start: async () => {
      // A second call returns at once and does not wait for the first one's restore.
      if (endSubscriptions.length > 0) return;
      // Subscribed before the account is restored, so that changes made by restoring already reach
      // these listeners.
      endSubscriptions = [
        visibility.subscribe(connection.attentionChanged),
        server.onUnauthorized(() => store.getState().user && account.sessionRefused()),
        pages.onTold(drafts.followPage),
        answerOtherPages(pages),
        pages.onStored((name) => name.startsWith('qel_unsent_') && outbox.followOtherPages()),
        store.subscribe(({ rooms, incoming }, before) => {
          // Compares by identity, so a typing change that leaves both values alone costs nothing.
          // It relies on changed rooms being new objects: a list altered in place would go
          // unnoticed.
          if (rooms === before.rooms && incoming === before.incoming) return;
          environment.closeNotifications((subject) => isSettled(store.getState(), subject));
        }),
      ];
      await account.restore();
    },
    // Ends the session object without calling forget or setSessionUser(null). The outbox is
    // flushed first, before the parts it works with are stopped.
    dispose: () => {
      outbox.flush();
      for (const end of endSubscriptions) end();
      endSubscriptions = [];
      stop();
      account.dispose();
      channel.close();
    },

    registerAbility: abilities.register,
    onMessageChange: messageChanges.add,
    onMembersChange: memberChanges.add,

    auth: serverChange.auth,
    // Wrapped, so that an argument from the caller, such as a click event, cannot end up as the
    // notice that logout accepts.
    logout: () => account.logout(),
    // Set directly, because apply drops events when nobody is signed in, and that is when such a
    // notice may be showing.
    clearAuthNotice: () => store.setState({ authNotice: null }),
    changePassword: account.changePassword,
    changeServer: serverChange.changeServer,
    refresh: connection.refresh,

    setOpenRoom: openRoom.setOpenRoom,
    setOpenRoomHidden: openRoom.setOpenRoomHidden,
    reloadOpenRoom: openRoom.reloadOpenRoom,
    loadOlderMessages: openRoom.loadOlderMessages,
    loadMessages: openRoom.loadMessages,
    fetchSingleMessage: openRoom.fetchSingleMessage,
    completePreview: previews.completePreview,
    isMessageDeleted: openRoom.isMessageDeleted,
    markAsRead: openRoom.markAsRead,

    sendText: sending.sendText,
    sendMedia: sending.sendMedia,
    uploads: outbox.uploads,
    editMessage: messageOperations.editMessage,
    deleteMessage: messageOperations.deleteMessage,
    toggleReaction: reactions.toggleReaction,
    votePoll: messageOperations.votePoll,
    closePoll: messageOperations.closePoll,
    markMessageListened: messageOperations.markMessageListened,
    startTyping: messageOperations.startTyping,
    stopTyping: messageOperations.stopTyping,

    openFile: files.openFile,
    openCachedFile: files.openCachedFile,

    openDM: roomOperations.openDM,
    createRoom: roomOperations.createRoom,
    openSavedMessages: roomOperations.openSavedMessages,
    inviteToRoom: roomOperations.inviteToRoom,
    roomMembers: roomOperations.roomMembers,
    renameRoom: roomOperations.renameRoom,
    uploadRoomAvatar: roomOperations.uploadRoomAvatar,
    kickMember: roomOperations.kickMember,
    leaveRoom: roomOperations.leaveRoom,
    deleteRoom: roomOperations.deleteRoom,
    pinMessage: roomOperations.pinMessage,
    unpinMessage: roomOperations.unpinMessage,
    rotateAfterRemoval: rotation.rotateAfterRemoval,
    canShareRoomKey: sharing.canShareRoomKey,
    shareKeyWithBot: sharing.shareKeyWithBot,
    safetyNumber: core.keyring.safetyNumber,

    search: friends.search,
    friendRequest: friends.friendRequest,
    friendRespond: friends.friendRespond,
    fetchUser: friends.fetchUser,
    changeOwnRecord: (request) => changeOwnRecord(core, request),
  };
}
