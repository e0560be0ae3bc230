import { type AccountPolicy, compactAccount, wideAccount } from './account/accountPolicy';

/** Where the layouts behave differently. The one session reads this record; no logic asks for the layout itself. */
export interface LayoutPolicy {
  /** The sign-in name is trimmed and loses one leading "@" before it is sent. */
  trimsLoginName: boolean;

  /** How long a message waits for the server's word. Silence counts as sent. */
  acknowledgeMs: number;
  /** An answer without a clear yes is a refusal. Otherwise only a clear no is one. */
  needsClearYes: boolean;
  /** Cancelling also ends the wait for the server's word, although the message may have arrived. */
  cancelsSentMessages: boolean;
  /** A typed text waits for the connection instead of being refused without one. */
  holdsTexts: boolean;
  /** Forwards and polls wait a while for the connection instead of being refused without one. */
  waitsForConnection: boolean;
  /** Fields that a message lacks travel as null. */
  sendsNullFields: boolean;

  /** How many message ids are remembered, so that a repeated one is ignored. */
  rememberedMessages: number;
  newMessageMovesRoomUp: boolean;
  /** The quoted message is stored with an unsent text. */
  draftKeepsReply: boolean;
  /** Messages of the open room count as read while the page is visible, or only while it has the focus too. */
  readsWhile: 'visible' | 'focused';

  /** News of somebody who left without a name mean this person. */
  namelessLeaverIsSelf: boolean;
  /** News of members may name the owner, and bring a reload when they say nothing at all. */
  memberNewsNameOwner: boolean;
  /** An empty owner in a room's news clears the known one. */
  emptyOwnerClears: boolean;

  /** Announces everybody who joins a call, not only its beginning. */
  announcesEveryCaller: boolean;
  account: AccountPolicy;
  texts: PolicyTexts;
}

export interface PolicyTexts {
  notConnected: string;
  /** The connection didn't return while something waited for it. */
  connectionLost: string;
  cancelled: string;
  missingKey: string;
  missingKeyForDevelopers: string;
  /** Follows the name of who joined a call. */
  joinedCall: string;
}

const MISSING_KEY = 'Не найден ключ шифрования (E2EE) для этого чата';

export const compact: LayoutPolicy = {
  trimsLoginName: true,
  acknowledgeMs: 3500,
  needsClearYes: true,
  cancelsSentMessages: false,
  holdsTexts: false,
  waitsForConnection: false,
  sendsNullFields: true,
  rememberedMessages: 250,
  newMessageMovesRoomUp: true,
  draftKeepsReply: false,
  readsWhile: 'visible',
  namelessLeaverIsSelf: true,
  memberNewsNameOwner: true,
  emptyOwnerClears: true,
  announcesEveryCaller: true,
  account: compactAccount,
  texts: {
    notConnected: 'Нет подключения к серверу',
    connectionLost: 'Нет подключения к серверу',
    cancelled: 'Загрузка отменена',
    missingKey: MISSING_KEY,
    missingKeyForDevelopers: MISSING_KEY,
    joinedCall: ' в голосовом звонке — нажмите, чтобы присоединиться',
  },
};

export const wide: LayoutPolicy = {
  trimsLoginName: false,
  acknowledgeMs: 4000,
  needsClearYes: false,
  cancelsSentMessages: true,
  holdsTexts: true,
  waitsForConnection: true,
  sendsNullFields: false,
  rememberedMessages: 0,
  newMessageMovesRoomUp: false,
  draftKeepsReply: true,
  readsWhile: 'focused',
  namelessLeaverIsSelf: false,
  memberNewsNameOwner: false,
  emptyOwnerClears: false,
  announcesEveryCaller: false,
  account: wideAccount,
  texts: {
    notConnected: 'Нет соединения с сервером',
    connectionLost: 'Не удалось восстановить соединение с сервером',
    cancelled: 'Операция отменена',
    missingKey: 'Чат ещё инициализируется, подождите секунду и попробуйте снова',
    missingKeyForDevelopers: MISSING_KEY,
    joinedCall: ' начал(а) голосовой звонок',
  },
};
