import { type PointerEvent as PressEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { browserStorage } from '../../../core/native/storage';
import { plainText, storedValue } from '../../../core/tools/storedValue';
import {
  clampPipCorner,
  clampPipWidth,
  getPipSafeBounds,
  nextPipWidth,
  type Point,
  pipSizeLabel,
  readInitialPipWidth,
  resizedPipWidth,
  startInChat,
} from './floatingGeometry';
import { chatHeader } from './partyScreen';

const storedWidth = storedValue({
  storage: browserStorage,
  key: 'qel_wp_pip_width',
  form: plainText,
  otherwise: '',
});
const AT_REST: Point = { x: 0, y: 0 };
/** Lists end with so much room, so that their last rows can be scrolled out from under the window. */
const ROOM = '--qel-floating-film';

export type FloatingWindow = ReturnType<typeof useFloatingWindow>;

function measureBounds() {
  const inset = Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue('--safe-area-inset-top'));
  // Some phones lay their keyboard over the page.
  const { scale = 1, offsetTop = 0, height = innerHeight } = window.visualViewport ?? {};
  const vh = scale > 1 ? innerHeight : Math.min(innerHeight, offsetTop + height);
  return getPipSafeBounds(innerWidth, vh, Math.max(0, inset || 0));
}

/** A pixel further out, or a window at the very edge would count as outside already. */
function watchBounds(onCrossed: () => void): IntersectionObserver {
  const { minTop, minRight, minBottom, minLeft } = measureBounds();
  const rootMargin = [minTop, minRight, minBottom, minLeft].map((margin) => `${1 - margin}px`).join(' ');
  return new IntersectionObserver(onCrossed, { rootMargin, threshold: 1 });
}

/** The offset after a move of the window, which now has this rectangle and this offset. */
function offsetAfter(moved: Point, rect: DOMRect, offset: Point): Point {
  const corner = clampPipCorner({ x: rect.x + moved.x, y: rect.y + moved.y }, rect, measureBounds());
  return { x: Math.round(offset.x + corner.x - rect.x), y: Math.round(offset.y + corner.y - rect.y) };
}

/** Size and place of the floating player. The width is remembered; the place ends with the floating. */
export function useFloatingWindow(isFloating: boolean) {
  const ref = useRef<HTMLDivElement>(null);
  const [viewport, setViewport] = useState(innerWidth);
  const [pipWidth, setPipWidth] = useState(() => readInitialPipWidth(storedWidth.load(), innerWidth));
  const [offset, setOffset] = useState(AT_REST);
  const [gesture, setGesture] = useState<{ pointerId: number; start: Point; follow(moved: Point): void } | null>(null);
  /** The person has moved it: from then on it stays there. */
  const [isPlaced, setPlaced] = useState(false);
  const header = useStore(chatHeader, ({ element }) => element);
  const width = clampPipWidth(pipWidth, viewport);

  const keepOnScreen = useEffectEvent(() => {
    setViewport(innerWidth);
    const rect = ref.current?.getBoundingClientRect();
    if (!rect?.width) return;
    document.documentElement.style.setProperty(ROOM, `${Math.round(rect.height)}px`);
    const start = header && startInChat(header.getBoundingClientRect().bottom, rect.height, measureBounds());
    const toStart = { x: -offset.x, y: start === null ? -offset.y : start - rect.y };
    const kept = offsetAfter(isPlaced ? AT_REST : toStart, rect, offset);
    if (Math.abs(kept.x - offset.x) > 1 || Math.abs(kept.y - offset.y) > 1) setOffset(kept);
  });

  useEffect(() => {
    if (!isFloating || !ref.current) return undefined;
    const check = () => keepOnScreen();
    // It also reports every step of the width's transition.
    const observer = new ResizeObserver(check);
    observer.observe(ref.current);
    if (header) observer.observe(header);
    // The bar of a call takes room from the chat, and lifts the resting place.
    if (header?.parentElement) observer.observe(header.parentElement);
    // Its resting place may move as well, and take a window at the edge along.
    const bounds = watchBounds(check);
    bounds.observe(ref.current);
    const listening = new AbortController();
    for (const target of [window, window.visualViewport]) target?.addEventListener('resize', check, listening);
    check();
    return () => {
      observer.disconnect();
      bounds.disconnect();
      listening.abort();
    };
  }, [isFloating, header]);

  useEffect(() => {
    if (!isFloating) return undefined;
    return () => {
      document.documentElement.style.removeProperty(ROOM);
      setOffset(AT_REST);
      setPlaced(false);
      setGesture(null);
    };
  }, [isFloating]);

  useEffect(() => {
    if (isFloating) storedWidth.save(String(width));
  }, [isFloating, width]);

  useEffect(() => {
    if (!gesture) return undefined;
    const { pointerId, start, follow } = gesture;
    const listening = new AbortController();
    const listen = (type: 'pointermove' | 'pointerup' | 'pointercancel', handle: (event: PointerEvent) => void) =>
      window.addEventListener(type, (event) => event.pointerId === pointerId && handle(event), listening);
    listen('pointermove', ({ clientX, clientY }) => follow({ x: clientX - start.x, y: clientY - start.y }));
    listen('pointerup', () => setGesture(null));
    listen('pointercancel', () => setGesture(null));
    return () => listening.abort();
  }, [gesture]);

  function begin(event: PressEvent, follow: (moved: Point) => void): void {
    if (event.button !== 0 || (event.target as Element).closest('button')) return;
    event.preventDefault();
    setPlaced(true);
    setGesture({ pointerId: event.pointerId, start: { x: event.clientX, y: event.clientY }, follow });
  }

  return {
    ref,
    style: { width, translate: `${offset.x}px ${offset.y}px` },
    isDragging: gesture !== null,
    sizeLabel: pipSizeLabel(width, viewport),
    cyclePipSize: () => setPipWidth(nextPipWidth(width, viewport)),
    dragFloatingPlayer(event: PressEvent) {
      const rect = ref.current?.getBoundingClientRect();
      if (rect) begin(event, (moved) => setOffset(offsetAfter(moved, rect, offset)));
    },
    resizeFloatingPlayer(event: PressEvent) {
      begin(event, (moved) => setPipWidth(resizedPipWidth(width, moved, measureBounds())));
    },
  };
}
