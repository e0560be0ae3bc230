import {
  createContext,
  type FocusEvent,
  type PointerEvent,
  type ReactNode,
  type RefObject,
  type SyntheticEvent,
  useContext,
  useRef,
} from 'react';
import { createPortal } from 'react-dom';
import { classes } from '../kit/classes';
import { useDismissal } from '../overlays/useDismissal';
import css from './Overlay.module.css';
import { useFocusTrap } from './useFocusTrap';

/** Who lies above whom. The toast (200) shows above them all. */
const LAYERS = { sheet: 60, viewer: 150, dialog: 160, prompt: 190 } as const;

/** For a screen that also covers what was open when it came, as a call does. */
export const FRONT_LAYER = 170;

/** True around such a screen: what opens from it lies above it. */
export const IsInFront = createContext(false);

interface OverlayProps {
  layer: keyof typeof LAYERS;
  /** Escape, the back button, or a tap beside the panel. Without it, only the panel's own buttons close it. */
  onClose?: (by: 'escape' | 'back' | 'tap') => unknown;
  /** Takes the focus at first; otherwise a field with `autoFocus` does, or the panel. */
  first?: RefObject<HTMLElement | null>;
  /** For panels that don't stand in the middle (dialog) or at the bottom (sheet). */
  className?: string;
  /** With one element of the role "dialog". */
  children: ReactNode;
}

const stay = (event: SyntheticEvent) => event.stopPropagation();

/** The dimmed ground of everything that opens above a screen. It keeps the focus and closes what stands on it. */
export function Overlay({ layer, onClose, first, className, children }: OverlayProps) {
  const ground = useRef<HTMLDivElement>(null);
  const zIndex = useContext(IsInFront) ? FRONT_LAYER + 10 : LAYERS[layer];
  useFocusTrap(ground, zIndex, first);
  useDismissal(onClose !== undefined, (by) => onClose?.(by));

  // A drag across the panel's edge, as when text is selected, also ends in a click on the ground.
  const touchedPanel = useRef(false);
  const notePress = (event: PointerEvent) => {
    touchedPanel.current = event.target !== event.currentTarget;
  };
  const noteRelease = (event: PointerEvent) => {
    touchedPanel.current ||= event.target !== event.currentTarget;
  };

  /** From here Tab would go on to the browser's own buttons. Instead it turns back to the other end of the panel. */
  const edge = (side: 'start' | 'end') => ({
    tabIndex: 0,
    className: css.edge,
    onFocus: ({ currentTarget, relatedTarget }: FocusEvent) => {
      const panel = currentTarget.parentElement?.querySelector<HTMLElement>('[role=dialog]');
      if (panel) focusFirst(panel, side === 'start' && panel.contains(relatedTarget));
    },
  });

  return createPortal(
    // A component inside a row may open this: what is pressed here must not press the row as well.
    // biome-ignore lint/a11y/noStaticElementInteractions: the panel has a button and keys for closing
    <div
      ref={ground}
      className={classes(css.overlay, css[layer], className)}
      style={{ zIndex }}
      onClick={(event) => {
        event.stopPropagation();
        if (event.target === event.currentTarget && !touchedPanel.current) onClose?.('tap');
        touchedPanel.current = false;
      }}
      onPointerDownCapture={notePress}
      onPointerUpCapture={noteRelease}
      onContextMenu={stay}
      onDoubleClick={stay}
      onKeyDown={stay}
      onPointerDown={stay}
      onPointerMove={stay}
      onTouchStart={stay}
      onTouchMove={stay}
    >
      <span {...edge('start')} />
      {children}
      <span {...edge('end')} />
    </div>,
    document.body,
  );
}

/** Only the browser knows what is disabled or hidden: the first element that accepts the focus keeps it. */
function focusFirst(panel: HTMLElement, fromEnd: boolean): void {
  const elements = [...panel.querySelectorAll<HTMLElement>('*')];
  if (fromEnd) elements.reverse();
  const accepts = (element: HTMLElement) => {
    if (element.tabIndex < 0) return false;
    element.focus();
    return element === document.activeElement;
  };
  if (!elements.some(accepts)) panel.focus();
}
