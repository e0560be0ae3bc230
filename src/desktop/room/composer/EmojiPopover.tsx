import { type RefObject, useEffect, useEffectEvent, useRef } from 'react';
import { useEmojiGrid } from '../../../chat/ui/composer/dialogs';
import { useEscapeHandler } from '../../../widgets/overlays/useEscapeHandler';
import css from './EmojiPopover.module.css';

interface EmojiPopoverProps {
  /** It toggles the popover itself, so a press on it doesn't count as one outside. */
  opener: RefObject<HTMLElement | null>;
  onSelect: (emoji: string) => void;
  onClose: () => void;
}

/** Takes the focus, and closes when a press or the focus goes elsewhere. */
export function EmojiPopover({ opener, onSelect, onClose }: EmojiPopoverProps) {
  const card = useRef<HTMLDivElement>(null);
  const EmojiGrid = useEmojiGrid(true, onClose);
  useEscapeHandler(true, onClose);

  const closeFromOutside = useEffectEvent(({ target }: Event) => {
    if (!(target instanceof Node) || card.current?.contains(target) || opener.current?.contains(target)) return;
    onClose();
  });
  useEffect(() => {
    const listening = new AbortController();
    const options = { capture: true, signal: listening.signal };
    document.addEventListener('pointerdown', (event) => closeFromOutside(event), options);
    document.addEventListener('focusin', (event) => closeFromOutside(event), options);
    return () => listening.abort();
  }, []);

  useEffect(() => {
    if (EmojiGrid) card.current?.querySelector<HTMLElement>('[role=tabpanel] button')?.focus();
  }, [EmojiGrid]);

  if (!EmojiGrid) return null;
  return (
    <div ref={card} role="dialog" aria-label="Смайлики" tabIndex={-1} className={css.card}>
      <EmojiGrid onSelectEmoji={onSelect} />
    </div>
  );
}
