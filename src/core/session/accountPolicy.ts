/** Where the layouts differ about signing in. */
export interface AccountPolicy {
  /** Shown when the server refuses a sign-in without a reason; null names the status instead. */
  refusedText: string | null;
  /** Shown when no answer came; null says what is wrong with the connection. */
  unansweredText: string | null;
  /** An account without a key pair gets one at sign-in. Whether that must succeed, or may wait for the next time. */
  needsKeyPair: boolean;
}

export const compactAccount: AccountPolicy = { refusedText: null, unansweredText: null, needsKeyPair: false };

export const wideAccount: AccountPolicy = {
  refusedText: 'Ошибка авторизации',
  unansweredText: 'Ошибка соединения с сервером',
  needsKeyPair: true,
};
