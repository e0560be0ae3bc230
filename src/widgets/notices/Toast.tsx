import { Check, CircleAlert, Info, type LucideIcon, X } from 'lucide-react';
import { useEffect } from 'react';
import { createPortal } from 'react-dom';
import { useStore } from 'zustand';
import { excerpt } from '../../core/tools/excerpt';
import { classes } from '../kit/classes';
import { Icon } from '../kit/Icon';
import { IconButton } from '../kit/IconButton';
import { clearNotice, type NoticeTone, noticeStore } from './notices';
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

/** Enough to read, think and reach for the key. */
const ACTION_SHOWN_MS = 10_000;

const ICONS = { info: Info, success: Check, error: CircleAlert } satisfies Record<NoticeTone, LucideIcon>;

/** Shows the current notice and clears it when its time is over. Each layout mounts one. */
export function Toast({ policy: { shownMs, showsTone, hasCloseButton } }: { policy: ToastPolicy }) {
  const notice = useStore(noticeStore);
  const action = notice?.action;
  const isClosable = hasCloseButton || action !== undefined;
  const timeMs = action ? ACTION_SHOWN_MS : shownMs;

  useEffect(() => {
    if (!notice) return;
    let timer: ReturnType<typeof setTimeout>;
    /** Nobody reads a page in the background: the time begins with the return. */
    const count = () => {
      clearTimeout(timer);
      // The timer can fire after a newer notice was stored and before it is rendered.
      if (!document.hidden) timer = setTimeout(() => noticeStore.getState() === notice && clearNotice(), timeMs);
    };
    count();
    document.addEventListener('visibilitychange', count);
    return () => {
      clearTimeout(timer);
      document.removeEventListener('visibilitychange', count);
    };
  }, [notice, timeMs]);

  return createPortal(
    // Always there, or screen readers miss the first text.
    <div role="status" className={css.place}>
      {notice && (
        <div
          key={notice.text}
          className={classes(css.toast, showsTone && css[notice.tone], isClosable && css.closable)}
          data-qel-toast="true"
        >
          {showsTone && <Icon of={ICONS[notice.tone]} size={20} />}
          <span>{excerpt(notice.text, MAX_LENGTH)}</span>
          {action && (
            <IconButton
              icon={action.icon}
              label={action.label}
              className={css.action}
              onClick={() => {
                clearNotice();
                action.run();
              }}
            />
          )}
          {isClosable && <IconButton icon={X} size="small" label="Закрыть уведомление" onClick={clearNotice} />}
        </div>
      )}
    </div>,
    document.body,
  );
}
