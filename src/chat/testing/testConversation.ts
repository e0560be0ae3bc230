import { createStore } from 'zustand/vanilla';
import { normalizeMessage } from '../../../protocol/message';
import type { Message, OwnUser, Room } from '../../../protocol/records';
import { createMemoryStorage } from '../../core/native/testing/memoryStorage';
import { createDraftStore } from '../../core/session/drafts';
import { compact } from '../../core/session/layoutPolicy';
import type { Session } from '../../core/session/session';
import { type OpenRoom, type SessionState, signedOut } from '../../core/session/sessionState';
import { createManualClock } from '../../core/session/testing/manualClock';
import { createChat } from '../chat';

export const me = { id: 'me', username: 'me', isDev: false } as OwnUser;
const room = {
  id: 'room',
  type: 'text',
  displayName: 'Поход',
  createdBy: 'anna',
  pinnedMessageId: null,
  voiceParticipants: [],
} as Partial<Room> as Room;

export const write = (id: string, fields: Partial<Message> = {}) =>
  normalizeMessage({ id, roomId: room.id, senderId: 'anna', createdAt: 1000, text: id, ...fields });

/** An open conversation whose session does only what the test says. */
export function openConversation(operations: Partial<Session> = {}, { policy = compact, user = me } = {}) {
  const clock = createManualClock();
  const store = createStore<SessionState>(() => ({ ...signedOut, user, connected: true, rooms: [room] }));
  const storage = createMemoryStorage();
  const drafts = createDraftStore({
    storage,
    draftKeepsReply: () => policy.draftKeepsReply,
  });
  drafts.loadDrafts(user.id);
  const notices: string[] = [];
  const lateFailures: string[] = [];
  let endSession = () => {};
  let loseRoom = () => {};

  const session = {
    store,
    drafts,
    environment: {
      clock,
      storage,
      server: { resolveUrl: (path) => path },
      showError: (text) => void lateFailures.push(text),
    },
    getPolicy: () => policy,
    onMessageChange: () => () => undefined,
    registerAbility: ({ onEnd, onRoomGone }) => {
      endSession = () => onEnd?.();
      loseRoom = () => onRoomGone?.(room.id);
      return () => undefined;
    },
    setOpenRoom: (roomId) => store.setState({ open: roomId ? { ...EMPTY_ROOM, roomId } : null }),
    expectFile: () => ({ writtenAt: 0, noteProgress: () => undefined, end: () => undefined }),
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
    leave,
    endSession: () => endSession(),
    loseRoom: () => loseRoom(),
    show: (messages: Message[]) => store.setState({ open: { ...EMPTY_ROOM, messages } }),
    settle: () => new Promise((resolve) => setTimeout(resolve, 0)),
  };
}

const EMPTY_ROOM: OpenRoom = { roomId: room.id, messages: [], phase: 'ready', hasMore: false, loadingOlder: false };
