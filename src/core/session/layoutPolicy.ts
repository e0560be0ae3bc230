import type { Layout } from '../layoutChoice';
import { type AccountPolicy, compactAccount, wideAccount } from './accountPolicy';

export const MISSING_KEY_TEXT = 'Не найден ключ шифрования (E2EE) для этого чата';

/** Where the layouts behave differently. The one session reads this record; no logic asks for the layout itself. */
export interface LayoutPolicy {
  /** The key under which chat, calls and the other abilities keep their own policies. Not for branching. */
  layout: Layout;

  /** The sign-in name is trimmed and loses one leading "@" before it is sent. */
  trimsLoginName: boolean;

  /** How long a message waits for its acknowledgement. Without one it counts as sent. */
  acknowledgementTimeoutMs: number;
  /** An acknowledgement without `ok: true` is a refusal. Otherwise only `ok: false` is one. */
  needsExplicitOk: boolean;
  /** Cancelling also ends the wait for the acknowledgement, although the message may have arrived. */
  cancelsSentMessages: boolean;
  /** Missing fields of a message are sent as null. */
  sendsNullFields: boolean;

  /** How many message ids are remembered, so that a repeated one is ignored. */
  rememberedMessages: number;
  /** Which rooms lead the results of a search: those that the server found, or the listed ones. */
  searchOrder: 'server' | 'list';
  /** The quoted message is stored with an unsent text. */
  draftKeepsReply: boolean;
  /** Messages of the open room count as read while the page is visible, or only while it has the focus too. */
  readsWhile: 'visible' | 'focused';

  /** A leave event without a user id refers to the signed-in user. */
  namelessLeaverIsSelf: boolean;
  /** A member event may name the owner, and an empty one reloads the rooms. */
  memberEventsNameOwner: boolean;
  /** An empty owner in a room event clears the known one. */
  emptyOwnerClears: boolean;

  /** Announces everybody who joins a call, not only its beginning. */
  announcesEveryCaller: boolean;
  account: AccountPolicy;
  texts: PolicyTexts;
}

export interface PolicyTexts {
  notConnected: string;
  cancelled: string;
  missingKey: string;
  missingKeyForDevelopers: string;
  /** Follows the name of who joined a call. */
  joinedCall: string;
  /** For a server that confirms a friend request without a text of its own. */
  friendRequestSent: string;
}

export const compact: LayoutPolicy = {
  layout: 'compact',
  trimsLoginName: true,
  acknowledgementTimeoutMs: 3500,
  needsExplicitOk: true,
  cancelsSentMessages: false,
  sendsNullFields: true,
  rememberedMessages: 250,
  searchOrder: 'list',
  draftKeepsReply: false,
  readsWhile: 'visible',
  namelessLeaverIsSelf: true,
  memberEventsNameOwner: true,
  emptyOwnerClears: true,
  announcesEveryCaller: true,
  account: compactAccount,
  texts: {
    notConnected: 'Нет подключения к серверу',
    cancelled: 'Загрузка отменена',
    missingKey: MISSING_KEY_TEXT,
    missingKeyForDevelopers: MISSING_KEY_TEXT,
    joinedCall: ' в голосовом звонке — нажмите, чтобы присоединиться',
    friendRequestSent: 'Запрос отправлен',
  },
};

export const wide: LayoutPolicy = {
  layout: 'wide',
  trimsLoginName: false,
  acknowledgementTimeoutMs: 4000,
  needsExplicitOk: false,
  cancelsSentMessages: true,
  sendsNullFields: false,
  rememberedMessages: 0,
  searchOrder: 'server',
  draftKeepsReply: true,
  readsWhile: 'focused',
  namelessLeaverIsSelf: false,
  memberEventsNameOwner: false,
  emptyOwnerClears: false,
  announcesEveryCaller: false,
  account: wideAccount,
  texts: {
    notConnected: 'Нет соединения с сервером',
    cancelled: 'Операция отменена',
    missingKey: 'Чат ещё инициализируется, подождите секунду и попробуйте снова',
    missingKeyForDevelopers: MISSING_KEY_TEXT,
    joinedCall: ' начал(а) голосовой звонок',
    friendRequestSent: 'Запрос в друзья отправлен!',
  },
};
