import type { LucideIcon } from 'lucide-react';
import { createStore, type StoreApi } from 'zustand/vanilla';
import { describeError, type FailureTexts, isAbortError } from '../../core/failure';
import type { SessionState } from '../../core/session/sessionState';

export type NoticeTone = 'info' | 'success' | 'error';

/** A sentence for the person, shown briefly by the layout's `Toast`. */
export interface Notice {
  text: string;
  tone: NoticeTone;
  action?: NoticeAction;
}

/** A key beside the text. Such a notice gives more time. */
export interface NoticeAction {
  icon: LucideIcon;
  label: string;
  run(): void;
}

/** One notice at a time. Each is a new object, so the same text twice counts as two. */
export const noticeStore = createStore<Notice | null>(() => null);

/** Replaces the notice that is shown. An empty text does nothing. */
export function showNotice(text: string, tone: NoticeTone = 'info', action?: NoticeAction): void {
  if (text) noticeStore.setState({ text, tone, action }, true);
}

export function clearNotice(): void {
  noticeStore.setState(null, true);
}

/** Says what went wrong. Cancelling is no error. */
export function showFailure(error: unknown, fallback: FailureTexts): void {
  if (!isAbortError(error)) showNotice(describeError(error, fallback), 'error');
}

/** A notice may name chats and friends, which the next person on this device must not read. Returns the unsubscribe. */
export function clearNoticeOnUserChange(session: StoreApi<SessionState>): () => void {
  return session.subscribe((now, before) => {
    if (now.user?.id !== before.user?.id) clearNotice();
  });
}
