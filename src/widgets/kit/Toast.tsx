import { useEffect, useEffectEvent } from 'react';
import { createPortal } from 'react-dom';
import css from './Toast.module.css';

const SHOWN_MS = 2600;

interface ToastProps {
  text: string | null | undefined;
  /** The time is over: the caller clears the text. */
  onDone: () => void;
}

/** A short sentence at the top of the screen. One at a time: a new text replaces the old one. */
export function Toast({ text, onDone }: ToastProps) {
  const finish = useEffectEvent(onDone);
  useEffect(() => {
    if (!text) return;
    const timer = setTimeout(() => finish(), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [text]);

  return createPortal(
    // Always there, or screen readers miss the first text.
    <div role="status" className={css.place}>
      {text && (
        <div key={text} className={css.toast} data-qel-toast="true">
          {text}
        </div>
      )}
    </div>,
    document.body,
  );
}
