import { Plus, X } from 'lucide-react';
import { type CSSProperties, useLayoutEffect, useRef, useState } from 'react';
import { classes } from '../../kit/classes';
import { findScroller } from '../../kit/findScroller';
import { IconButton } from '../../kit/IconButton';
import { useEscapeHandler } from '../../overlays/useEscapeHandler';
import { useLightDismiss } from '../../overlays/useLightDismiss';
import { useFocusReturn } from '../../panels/useFocusTrap';
import css from './ReactionPickerPopover.module.css';
import { EXTENDED_REACTION_EMOJIS, QUICK_REACTION_EMOJIS } from './reactionEmojis';

/** The buttons that open the picker also close it. */
const OPENERS = '[data-qel-react-btn], [data-qel-reaction-add-more]';

/** Kept free beside the card. */
const EDGE = 6;

interface ReactionPickerPopoverProps {
  open: boolean;
  onSelect: (emoji: string) => void;
  onClose: () => void;
  /** Emojis the user has already given. */
  activeEmojis?: readonly string[];
  align?: 'left' | 'right' | 'center';
}

/** The emojis to react with, above the positioned element it stands in. */
export function ReactionPickerPopover({ open, ...picker }: ReactionPickerPopoverProps) {
  return open ? <OpenPicker {...picker} /> : null;
}

function OpenPicker({
  onSelect,
  onClose,
  activeEmojis = [],
  align = 'left',
}: Omit<ReactionPickerPopoverProps, 'open'>) {
  const card = useRef<HTMLDivElement>(null);
  const [isExpanded, setExpanded] = useState(false);
  const [isBelow, setBelow] = useState(false);
  const [shift, setShift] = useState(0);
  useEscapeHandler(true, onClose);
  useLightDismiss(card, (target) => target.closest(OPENERS) !== null, onClose);
  useFocusReturn(card);

  // Under the first messages of a list there is no room above, and at its edges none beside the opener.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the card grows when it is expanded
  useLayoutEffect(() => {
    if (!card.current) return;
    const { top, left, right } = measureOverflow(card.current);
    if (top > 0) setBelow(true);
    setShift((latest) => latest + Math.max(0, left + EDGE) - Math.max(0, right + EDGE));
  }, [isExpanded]);

  const choose = (emoji: string) => {
    onSelect(emoji);
    onClose();
  };

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: only keeps clicks from the message below
    <div
      ref={card}
      role="dialog"
      aria-label="Реакции"
      tabIndex={-1}
      className={classes(css.card, css[align], isBelow && css.below)}
      style={{ marginInline: `${shift}px ${-shift}px` }}
      data-qel-reaction-picker="true"
      onClick={(event) => event.stopPropagation()}
    >
      <div className={css.grid}>
        {(isExpanded ? EXTENDED_REACTION_EMOJIS : QUICK_REACTION_EMOJIS).map((emoji, place) => (
          <button
            key={emoji}
            type="button"
            style={{ '--place': Math.min(place, 16) } as CSSProperties}
            aria-pressed={activeEmojis.includes(emoji)}
            data-qel-reaction-option={emoji}
            onClick={() => choose(emoji)}
          >
            {emoji}
          </button>
        ))}
      </div>
      <IconButton
        icon={isExpanded ? X : Plus}
        label={isExpanded ? 'Свернуть' : 'Больше реакций'}
        size="small"
        aria-expanded={isExpanded}
        onClick={() => setExpanded(!isExpanded)}
      />
    </div>
  );
}

/** How far the card reaches beyond each edge of the list or the window. */
function measureOverflow(card: HTMLElement) {
  const place = card.getBoundingClientRect();
  const view = findScroller(card)?.getBoundingClientRect();
  return {
    top: Math.max(0, view?.top ?? 0) - place.top,
    left: Math.max(0, view?.left ?? 0) - place.left,
    right: place.right - Math.min(innerWidth, view?.right ?? innerWidth),
  };
}
