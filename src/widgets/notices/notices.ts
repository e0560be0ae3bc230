import type { LucideIcon } from 'lucide-react';
import { createStore, type StoreApi } from 'zustand/vanilla';
import { readRecord } from '../../../protocol/untrusted';
import { describeError, type FailureTexts, isAbortError } from '../../core/failure';
import type { Pages } from '../../core/session/environment';
import type { SessionState } from '../../core/session/sessionState';
import { createListeners } from '../../core/tools/listeners';

export type NoticeTone = 'info' | 'success' | 'error';

/** A sentence for the person, shown briefly by the layout's `Toast`. */
export interface Notice {
  text: string;
  tone: NoticeTone;
  action?: NoticeAction;
  /** Nobody is waiting for it, so it gives time to look up. */
  isUnexpected?: boolean;
  /** Screen readers leave it out: the system's notification says the same. */
  isUnspoken?: boolean;
  /** The person has closed it, and not used its key. */
  onClose?(): void;
}

/** A key beside the text. Such a notice gives more time. */
export interface NoticeAction {
  icon: LucideIcon;
  label: string;
  run(): void;
}

/** One passing notice at a time. Each is a new object, so the same text twice counts as two. */
export const noticeStore = createStore<Notice | null>(() => null);

/** What waits for an answer. Passing notices appear below and never replace it. */
export const standingNotices = createStore<readonly StandingNotice[]>(() => []);

/** Ids of standing notices that were closed or answered on this page, or whose time is over. */
const dismissals = createListeners<string>();

export interface StandingNotice extends Notice {
  kind: 'call' | 'invitation';
  /** Of the room with the call, or of the party. */
  id: string;
  /** For what ends without anybody saying so. */
  shownMs?: number;
}

/** Shown until `withdrawNotice`, or until the person closes it. One about the same call or party is replaced. */
export function showStandingNotice(notice: StandingNotice): void {
  standingNotices.setState((notices) => [...notices.filter(({ id }) => id !== notice.id), notice], true);
}

export function withdrawNotice(id: string): void {
  standingNotices.setState((notices) => notices.filter((notice) => notice.id !== id), true);
}

/** Replaces the passing notice that is shown. An empty text does nothing. */
export function showNotice(text: string, tone: NoticeTone = 'info', action?: NoticeAction): void {
  if (text) noticeStore.setState({ text, tone, action }, true);
}

/** For what fails long after the person has turned to something else. Several may come at once, each with its own chat. */
export function showLateFailure(text: string): void {
  if (!text) return;
  const shown = noticeStore.getState();
  const lines = shown?.isUnexpected ? shown.text.split('\n') : [];
  const all = [...lines.filter((line) => line !== text), text].join('\n');
  noticeStore.setState({ text: all, tone: 'error', isUnexpected: true }, true);
}

export function clearNotice(): void {
  noticeStore.setState(null, true);
}

/** For a notice that was closed, or whose time is over. Does nothing if another one has taken its place. */
export function dismissNotice(notice: Notice): void {
  if (noticeStore.getState() === notice) clearNotice();
  const standing = standingNotices.getState().find((other) => other === notice);
  if (!standing) return;
  withdrawNotice(standing.id);
  dismissals.emit(standing.id);
}

/** Whoever declines a call in one window has declined it in all of them. */
export function shareDismissals({ tell, onTold }: Pick<Pages, 'tell' | 'onTold'>): void {
  dismissals.add((dismissedNotice) => tell({ dismissedNotice }));
  onTold((message) => {
    const id = readRecord(message)?.dismissedNotice;
    if (typeof id === 'string') withdrawNotice(id);
  });
}

/** Says what went wrong. Cancelling is no error. */
export function showFailure(error: unknown, fallback: FailureTexts): void {
  if (!isAbortError(error)) showNotice(describeError(error, fallback), 'error');
}

/** A notice may name chats and friends, which the next person on this device must not read. Returns the unsubscribe. */
export function clearNoticeOnUserChange(session: StoreApi<SessionState>): () => void {
  return session.subscribe((now, before) => {
    if (now.user?.id === before.user?.id) return;
    clearNotice();
    standingNotices.setState([], true);
  });
}
