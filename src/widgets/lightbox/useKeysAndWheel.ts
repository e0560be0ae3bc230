import { type RefObject, useEffect, useEffectEvent, useRef } from 'react';
import { turnWheel, WHOLE_PICTURE, type ZoomView, zoomIn, zoomOut } from './zoom';

const SMALLEST_TURN = 4;

interface Actions {
  onView: (change: (before: ZoomView) => ZoomView) => void;
  /** Absent with a single picture: the arrows keep their own meaning then. */
  onStep?: (by: -1 | 1) => void;
}

export function useKeysAndWheel(viewer: RefObject<HTMLElement | null>, { onView, onStep }: Actions): void {
  const wheel = useRef({ time: 0, distance: 0 });

  const onKey = useEffectEvent((event: KeyboardEvent) => {
    // With these the keys belong to the browser: its own zoom, its way back.
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    const actions: Record<string, (() => void) | undefined> = {
      ArrowLeft: onStep && (() => onStep(-1)),
      ArrowRight: onStep && (() => onStep(1)),
      '+': () => onView(zoomIn),
      '=': () => onView(zoomIn),
      '-': () => onView(zoomOut),
      '0': () => onView(() => WHOLE_PICTURE),
    };
    const action = actions[event.key];
    if (!action) return;
    event.preventDefault();
    action();
  });

  const onWheel = useEffectEvent((event: WheelEvent) => {
    if (!event.ctrlKey && Math.abs(event.deltaY) < SMALLEST_TURN) return;
    event.preventDefault();
    if (event.deltaY === 0) return;
    const { isStep, ...turn } = turnWheel(wheel.current, event.deltaY, event.timeStamp);
    wheel.current = turn;
    if (isStep) onView(event.deltaY < 0 ? zoomIn : zoomOut);
  });

  useEffect(() => {
    const element = viewer.current;
    const handleKey = (event: KeyboardEvent) => onKey(event);
    const handleWheel = (event: WheelEvent) => onWheel(event);
    // In the capture phase: overlays keep the keys pressed in them from the page.
    window.addEventListener('keydown', handleKey, true);
    // React listens passively, and then the browser would zoom the page as well.
    element?.addEventListener('wheel', handleWheel, { passive: false });
    return () => {
      window.removeEventListener('keydown', handleKey, true);
      element?.removeEventListener('wheel', handleWheel);
    };
  }, [viewer]);
}
