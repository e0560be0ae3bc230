/*
 * Builds a chat with one open room in memory for tests. One store holds the session state: the
 * tests put messages into it with `show`, and the chat reads them through the session object.
 * Uploads pass through an outbox and sending code built on the same store, clock and policy, with
 * only the last step answered by the test. Notices, late failures and saved files are collected in
 * arrays that the test can inspect.
 */
import { createStore } from 'zustand/vanilla';
import { normalizeMessage } from '../../../protocol/message';
import type { Message, OwnUser, Room } from '../../../protocol/records';
import { createMemoryPages, createMemoryStorage } from '../../core/native/testing/memoryStorage';
import { createDraftStore } from '../../core/session/drafts';
import type { Environment } from '../../core/session/environment';
import { compact } from '../../core/session/layoutPolicy';
import { createOutbox } from '../../core/session/messages/outbox';
import { createSending } from '../../core/session/messages/sending';
import type { UploadFile } from '../../core/session/messages/uploadFile';
import { createRetries } from '../../core/session/retries';
import type { Session } from '../../core/session/session';
import type { SessionCore } from '../../core/session/sessionContext';
import { type OpenRoom, type SessionState, signedOut } from '../../core/session/sessionState';
import { createManualClock } from '../../core/session/testing/manualClock';
import { createKeyedMutex } from '../../core/tools/mutex';
import { createChat } from '../chat';
import { uploadLines } from '../writing/uploadLines';

export const me = { id: 'me', username: 'me', isDev: false } as OwnUser;
const room = {
  id: 'room',
  type: 'text',
  displayName: 'Поход',
  createdBy: 'anna',
  pinnedMessageId: null,
  voiceParticipants: [],
} as Partial<Room> as Room;

/**
 * The id is also the text, and the sender is someone other than `me`. `fields` come last and
 * override all of these.
 */
export const write = (id: string, fields: Partial<Message> = {}) =>
  normalizeMessage({ id, roomId: room.id, senderId: 'anna', createdAt: 1000, text: id, ...fields });

export type Operations = Partial<Session> & {
  /** A file that was sent, at its turn. Its message arrives once this settles. */
  uploadFile?(...request: Parameters<UploadFile>): Promise<unknown>;
};

/** An open conversation whose session does only what the test says. The files that it sends take their real road. */
export function openConversation({ uploadFile, ...operations }: Operations = {}, { policy = compact, user = me } = {}) {
  const clock = createManualClock();
  const store = createStore<SessionState>(() => ({ ...signedOut, user, connected: true, rooms: [room] }));
  const { storage, pages } = createMemoryPages(createMemoryStorage())();
  const drafts = createDraftStore({
    storage,
    draftKeepsReply: () => policy.draftKeepsReply,
  });
  drafts.loadDrafts(user.id);
  const notices: string[] = [];
  const lateFailures: string[] = [];
  // Both do nothing until the chat registers its callbacks through `registerAbility`.
  let endSession = () => {};
  let loseRoom = () => {};

  // The casts here and below silence the type checker about members that aren't set: code that
  // begins to use another one gets undefined at run time.
  const environment = {
    clock,
    storage,
    pages,
    visibility: { isForeground: () => true },
    server: { resolveUrl: (path: string) => path },
    showError: (text: string) => void lateFailures.push(text),
  } as unknown as Environment;
  // Every emit is acknowledged with `ok: true`, so a test that needs a refusal has to replace the
  // operation itself.
  const core = {
    environment,
    store,
    channel: { connected: () => ({ emitWithAck: async () => ({ ok: true }) }) },
    getPolicy: () => policy,
    inRoomOrder: createKeyedMutex(),
    retries: createRetries(clock),
  } as unknown as SessionCore;
  const outbox = createOutbox(core, drafts);
  outbox.roomsKnown();
  // Without `uploadFile` each upload succeeds at once. A promise that the test holds back keeps
  // the upload in progress, and a rejected one makes it fail.
  const { sendMedia, stopUploads } = createSending(core, outbox, async (roomId, ...request) => {
    await uploadFile?.(roomId, ...request);
    return { roomId, senderId: user.id, type: 'file', text: '', keyEpoch: 1 };
  });

  // `operations` are spread last, so a test can replace any member, also those that the helpers
  // below rely on.
  const session = {
    store,
    drafts,
    environment,
    getPolicy: () => policy,
    sendMedia,
    uploads: outbox.uploads,
    onMessageChange: () => () => undefined,
    // Keeps the callbacks of the latest registration only; a second one would replace the first.
    registerAbility: ({ onEnd, onRoomGone }) => {
      endSession = () => onEnd?.();
      loseRoom = () => onRoomGone?.(room.id);
      return () => undefined;
    },
    // Entering a room starts it without messages, so `show` has to come after it.
    setOpenRoom: (roomId) => store.setState({ open: roomId ? { ...EMPTY_ROOM, roomId } : null }),
    startTyping: () => undefined,
    stopTyping: () => undefined,
    ...operations,
  } as Partial<Session> as Session;

  const savedFiles: string[] = [];
  const chat = createChat(session, {
    saveFile: async (_, name) => {
      savedFiles.push(name);
      return `Сохранено: ${name}`;
    },
    copyText: async () => true,
    showNotice: (text) => void notices.push(text),
  });
  const leave = chat.enter(room.id);
  const conversation = chat.conversation(room.id);

  return {
    session,
    clock,
    chat,
    conversation,
    notices,
    lateFailures,
    savedFiles,
    /** What the upload bar shows. */
    listUploads: () =>
      uploadLines(outbox.uploads.getState(), { isDev: user.isDev, describe: chat.getPolicy().texts.upload }),
    leave,
    // The chat hears of the end before the uploads are stopped.
    endSession: () => {
      endSession();
      stopUploads();
    },
    // Looks the variable up at the call, so a callback registered after this object was built is
    // still reached.
    loseRoom: () => loseRoom(),
    // Replaces the whole list instead of adding to it: a test passes the earlier messages again to
    // keep them.
    show: (messages: Message[]) => store.setState({ open: { ...EMPTY_ROOM, messages } }),
    // Waits on the real timer, not on `clock`: promise callbacks that are already due run first,
    // while delays on the manual clock don't advance.
    settle: () => new Promise((resolve) => setTimeout(resolve, 0)),
  };
}

/**
 * Stands below its uses, which is fine as long as they run only after the module has loaded.
 */
const EMPTY_ROOM: OpenRoom = { roomId: room.id, messages: [], phase: 'ready', hasMore: false, loadingOlder: false };
