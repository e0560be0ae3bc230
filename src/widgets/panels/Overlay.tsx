import { type PointerEvent, type ReactNode, type SyntheticEvent, useRef } from 'react';
import { createPortal } from 'react-dom';
import { classes } from '../kit/classes';
import css from './Overlay.module.css';

/** Who lies above whom. The toast (200) shows above them all. */
const LAYERS = { sheet: 60, viewer: 150, dialog: 160, prompt: 190 } as const;

interface OverlayProps {
  layer: keyof typeof LAYERS;
  /** A tap beside the panel. */
  onDismiss?: () => void;
  /** For panels that don't stand in the middle (dialog) or at the bottom (sheet). */
  className?: string;
  children: ReactNode;
}

const stay = (event: SyntheticEvent) => event.stopPropagation();

/** The dimmed ground of everything that opens above a screen. */
export function Overlay({ layer, onDismiss, className, children }: OverlayProps) {
  // A drag across the panel's edge, as when text is selected, also ends in a click on the ground.
  const touchedPanel = useRef(false);
  const notePress = (event: PointerEvent) => {
    touchedPanel.current = event.target !== event.currentTarget;
  };
  const noteRelease = (event: PointerEvent) => {
    touchedPanel.current ||= event.target !== event.currentTarget;
  };

  return createPortal(
    // A component inside a row may open this: what is pressed here must not press the row as well.
    // biome-ignore lint/a11y/noStaticElementInteractions: the panel has a button and keys for closing
    <div
      className={classes(css.overlay, css[layer], className)}
      style={{ zIndex: LAYERS[layer] }}
      onClick={(event) => {
        event.stopPropagation();
        if (event.target === event.currentTarget && !touchedPanel.current) onDismiss?.();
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
      {children}
    </div>,
    document.body,
  );
}
