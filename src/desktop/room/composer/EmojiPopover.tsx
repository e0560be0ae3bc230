/*
 * Shows the emoji and sticker picker as a dialog above the composer. Nothing appears until the
 * emoji grid is available; then the card is rendered and an effect moves the focus into it. The
 * chosen tab is kept in the frame's store, so it outlives the popover, while a selection and the
 * wish to close are passed up to the owner.
 */
import { type RefObject, useEffect, useRef } from 'react';
import { useStore } from 'zustand';
import { useEmojiGrid } from '../../../chat/ui/composer/dialogs';
import { EmojiAndStickers } from '../../../chat/ui/composer/EmojiAndStickers';
import type { Transfers } from '../../../chat/writing/transfers';
import { useEscapeHandler } from '../../../widgets/overlays/useEscapeHandler';
import { useLightDismiss } from '../../../widgets/overlays/useLightDismiss';
import { useFrame } from '../../frame';
import css from './EmojiPopover.module.css';

interface EmojiPopoverProps {
  /** It toggles the popover itself. */
  opener: RefObject<HTMLElement | null>;
  transfers: Transfers;
  onSelect: (emoji: string) => void;
  onClose: () => void;
}

/** Takes the focus, and closes when a press or the focus goes elsewhere. */
export function EmojiPopover({ opener, transfers, onSelect, onClose }: EmojiPopoverProps) {
  const card = useRef<HTMLDivElement>(null);
  const frame = useFrame();
  const tab = useStore(frame.pickerTab);
  const EmojiGrid = useEmojiGrid(true, onClose);
  useEscapeHandler(true, onClose);
  // Presses on the opener don't count as outside. Otherwise the press would close the popover and
  // the click that follows would toggle it open again.
  useLightDismiss(card, (target) => opener.current?.contains(target) ?? false, onClose);

  // Depends on the grid because the card isn't in the document before that. Without a matching
  // button or sticker the card itself takes the focus, which its tabIndex of -1 permits.
  useEffect(() => {
    if (!EmojiGrid) return;
    const first = card.current?.querySelector<HTMLElement>('[role=tabpanel] button, [data-qel-sticker-item]');
    (first ?? card.current)?.focus();
  }, [EmojiGrid]);

  // Stands after all hooks, since React needs them called in the same order on each render.
  if (!EmojiGrid) return null;
  return (
    <div ref={card} role="dialog" aria-label="Смайлики" tabIndex={-1} className={css.card}>
      <EmojiAndStickers
        EmojiGrid={EmojiGrid}
        transfers={transfers}
        tab={tab}
        onTabChange={(next) => frame.pickerTab.setState(next)}
        onSelectEmoji={onSelect}
        onOpenStudio={() => frame.go({ kind: 'openMiniApp', app: 'stickers' })}
        onClose={onClose}
      />
    </div>
  );
}
