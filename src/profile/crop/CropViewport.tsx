import {
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react';
import { classes } from '../../widgets/kit/classes';
import type { Size } from '../../widgets/photo/crop';
import type { Point } from '../../widgets/photo/snapshot';
import css from './crop.module.css';
import { type Framing, followGesture } from './framing';

const WHEEL_STEP = 0.1;
const KEY_MOVES: Record<string, Point> = {
  ArrowLeft: { x: -16, y: 0 },
  ArrowRight: { x: 16, y: 0 },
  ArrowUp: { x: 0, y: -16 },
  ArrowDown: { x: 0, y: 16 },
};

interface CropViewportProps {
  size: Size;
  isRound: boolean;
  framing: Framing;
  /** Gets a function of the latest framing, since several events can come before a render. Its result isn't clamped yet. */
  onChange: (change: (framing: Framing) => Framing) => void;
  children: ReactNode;
}

/** The window in which a picture is dragged, pinched and zoomed. */
export function CropViewport({ size, isRound, framing, onChange, children }: CropViewportProps) {
  const element = useRef<HTMLDivElement>(null);
  const [pointers] = useState(() => new Map<number, Point>());
  const [gesture, setGesture] = useState<{ start: Framing; from: Point[] } | null>(null);

  // Whenever a finger comes or goes, the gesture starts anew from what is shown.
  const restartGesture = () => setGesture(pointers.size > 0 ? { start: framing, from: [...pointers.values()] } : null);
  const press = ({ pointerId, button, clientX: x, clientY: y }: PointerEvent) => {
    if (button !== 0) return;
    pointers.set(pointerId, { x, y });
    restartGesture();
  };
  const move = ({ pointerId, clientX: x, clientY: y }: PointerEvent) => {
    if (!gesture || !pointers.has(pointerId)) return;
    const to = [...pointers.set(pointerId, { x, y }).values()];
    onChange(() => followGesture(gesture.start, gesture.from, to));
  };
  const release = ({ pointerId }: PointerEvent) => {
    if (pointers.delete(pointerId)) restartGesture();
  };
  const moveByKey = (event: KeyboardEvent) => {
    const step = KEY_MOVES[event.key];
    if (!step) return;
    event.preventDefault();
    onChange(({ zoom, x, y }) => ({ zoom, x: x + step.x, y: y + step.y }));
  };

  const zoomByWheel = useEffectEvent((event: WheelEvent) => {
    event.preventDefault();
    onChange((latest) => ({ ...latest, zoom: latest.zoom - Math.sign(event.deltaY) * WHEEL_STEP }));
  });
  // React's own wheel listener is passive and couldn't keep the page from scrolling.
  useEffect(() => {
    const viewport = element.current;
    viewport?.addEventListener('wheel', zoomByWheel, { passive: false });
    return () => viewport?.removeEventListener('wheel', zoomByWheel);
  }, []);

  return (
    <div
      ref={element}
      role="application"
      aria-label="Область кадрирования"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys move the picture
      tabIndex={0}
      className={classes(css.viewport, gesture !== null && css.dragging)}
      style={size}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={release}
      onPointerLeave={release}
      onKeyDown={moveByKey}
    >
      {children}
      <span className={isRound ? css.ring : css.frame} />
    </div>
  );
}
