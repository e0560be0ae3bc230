import { createStore, type StoreApi } from 'zustand/vanilla';
import { failureText, isAbortError } from '../../core/failure';
import { ServerRefusal } from '../../core/server/serverAccess';
import type { SessionState } from '../../core/session/state';

export type NoticeTone = 'info' | 'success' | 'error';

/** A sentence for the person, shown briefly by the layout's `Toast`. */
export interface Notice {
  text: string;
  tone: NoticeTone;
}

/** One notice at a time. Each is a new object, so the same text twice counts as two. */
export const noticeStore = createStore<Notice | null>(() => null);

/** Replaces the notice that is shown. An empty text does nothing. */
export function showNotice(text: string, tone: NoticeTone = 'info'): void {
  if (text) noticeStore.setState({ text, tone }, true);
}

export function clearNotice(): void {
  noticeStore.setState(null, true);
}

/** Says what went wrong. Cancelling is no error. */
export function showFailure(error: unknown, fallback: string): void {
  if (!isAbortError(error)) showNotice(describeError(error, fallback), 'error');
}

/** The error's own sentence if it has one for people, else the fallback. */
export function describeError(error: unknown, fallback: string): string {
  // "Ошибка сервера (500)" tells less than what could not be done.
  const isSilent = error instanceof ServerRefusal && !error.hasReason;
  return isSilent ? fallback : failureText(error, fallback);
}

/** A notice may name chats and friends, which the next person on this device must not read. Returns the unsubscribe. */
export function clearNoticeOnUserChange(session: StoreApi<SessionState>): () => void {
  return session.subscribe((now, before) => {
    if (now.user?.id !== before.user?.id) clearNotice();
  });
}
