import { Check, CircleAlert, Info, type LucideIcon, X } from 'lucide-react';
import { useEffect } from 'react';
import { createPortal } from 'react-dom';
import { useStore } from 'zustand';
import { excerpt } from '../../core/tools/excerpt';
import { classes } from '../kit/classes';
import { Icon } from '../kit/Icon';
import { IconButton } from '../kit/IconButton';
import { reportHeight } from '../kit/reportHeight';
import { dismissNotice, type Notice, type NoticeTone, noticeStore, standingNotices } from './notices';
import css from './Toast.module.css';

export interface ToastPolicy {
  shownMs: number;
  /** A colour and a sign for each tone. */
  showsTone: boolean;
  /** Without the button, taps reach what lies beneath the toast. */
  hasCloseButton: boolean;
}

export const compactToast: ToastPolicy = { shownMs: 2600, showsTone: false, hasCloseButton: false };
export const wideToast: ToastPolicy = { shownMs: 4000, showsTone: true, hasCloseButton: true };

/** A notice may quote the name of a file, which its sender chose. */
const MAX_LENGTH = 400;

/** Enough to look up, read, think and reach for the key. */
const LONG_SHOWN_MS = 10_000;

const ICONS = { info: Info, success: Check, error: CircleAlert } satisfies Record<NoticeTone, LucideIcon>;

/** A call may ring for long, so a layout can keep the room below its header free. */
const reportStanding = reportHeight('--qel-standing-notices');

/** Shows the standing notices, and below them the passing one until its time is over. Each layout mounts one. */
export function Toast({ policy }: { policy: ToastPolicy }) {
  const notice = useStore(noticeStore);
  const standing = useStore(standingNotices);
  const timeMs = notice?.action || notice?.isUnexpected ? LONG_SHOWN_MS : policy.shownMs;

  return createPortal(
    // Always there, or screen readers miss the first text.
    <div role="status" className={css.place}>
      {standing.length > 0 && (
        <div ref={reportStanding} className={css.standing}>
          {standing.map((lasting) => (
            <NoticeCard key={lasting.id} notice={lasting} policy={policy} timeMs={lasting.shownMs} />
          ))}
        </div>
      )}
      {notice && <NoticeCard key={notice.text} notice={notice} policy={policy} timeMs={timeMs} />}
    </div>,
    document.body,
  );
}

interface NoticeCardProps {
  notice: Notice;
  policy: ToastPolicy;
  /** Without it the notice stays. */
  timeMs?: number;
}

function NoticeCard({ notice, policy: { showsTone, hasCloseButton }, timeMs }: NoticeCardProps) {
  const { text, tone, action, isUnspoken, onClose } = notice;
  const isClosable = hasCloseButton || action !== undefined;
  const close = () => {
    dismissNotice(notice);
    onClose?.();
  };

  useEffect(() => {
    if (timeMs === undefined) return;
    let timer: ReturnType<typeof setTimeout>;
    /** Nobody reads a page in the background: the time begins with the return. */
    const count = () => {
      clearTimeout(timer);
      if (!document.hidden) timer = setTimeout(() => dismissNotice(notice), timeMs);
    };
    count();
    document.addEventListener('visibilitychange', count);
    return () => {
      clearTimeout(timer);
      document.removeEventListener('visibilitychange', count);
    };
  }, [notice, timeMs]);

  const act = () => {
    dismissNotice(notice);
    action?.run();
  };
  return (
    <div
      className={classes(css.toast, showsTone && css[tone], isClosable && css.closable)}
      aria-live={isUnspoken ? 'off' : undefined}
      data-qel-toast="true"
    >
      {showsTone && <Icon of={ICONS[tone]} size={20} />}
      <span>{excerpt(text, MAX_LENGTH)}</span>
      {action && <IconButton icon={action.icon} label={action.label} className={css.action} onClick={act} />}
      {isClosable && <IconButton icon={X} size="small" label="Закрыть уведомление" onClick={close} />}
    </div>
  );
}
