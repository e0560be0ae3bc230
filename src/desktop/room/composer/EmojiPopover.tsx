import { type RefObject, useEffect, useEffectEvent, useRef } from 'react';
import { useStore } from 'zustand';
import { useEmojiGrid } from '../../../chat/ui/composer/dialogs';
import { EmojiAndStickers } from '../../../chat/ui/composer/EmojiAndStickers';
import type { Transfers } from '../../../chat/writing/transfers';
import { useEscapeHandler } from '../../../widgets/overlays/useEscapeHandler';
import { useFrame } from '../../frame';
import css from './EmojiPopover.module.css';

interface EmojiPopoverProps {
  /** It toggles the popover itself, so a press on it doesn't count as one outside. */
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
    if (!EmojiGrid) return;
    const first = card.current?.querySelector<HTMLElement>('[role=tabpanel] button, [data-qel-sticker-item]');
    (first ?? card.current)?.focus();
  }, [EmojiGrid]);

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
