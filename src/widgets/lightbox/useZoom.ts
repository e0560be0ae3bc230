/*
 * Keeps how the shown picture lies in the viewer, and turns touches and mouse drags into panning
 * or into a step to another picture. A finger pans a zoomed picture and swipes a whole one; the
 * mouse only pans. What is drawn sits in one state record marked with its picture, while refs hold
 * where a drag began. The handlers come in separate sets, so that a mouse drag begun on the
 * picture can go on across the whole viewer.
 */
import { type MouseEvent, type TouchEvent, useRef, useState } from 'react';
import { isZoomed, type Offset, swipeOffset, swipeStep, WHOLE_PICTURE, type ZoomView } from './zoom';

interface PictureState {
  /** The picture this was said of. Another one begins anew. */
  of: string;
  view: ZoomView;
  /** Where a swipe between pictures has taken this one. */
  swipe: number;
  isDragging: boolean;
}

interface DragStart {
  at: Offset;
  pan: Offset;
}

const CLICK_TREMBLE = 3;

const pointOf = ({ clientX: x, clientY: y }: { clientX: number; clientY: number }): Offset => ({ x, y });
const offsetBetween = (from: Offset, to: Offset): Offset => ({ x: to.x - from.x, y: to.y - from.y });

/** Zoom, pan and swipe of the shown picture, by finger and mouse. */
export function useZoom(picture: string, { canStep, onStep }: { canStep: boolean; onStep: (by: -1 | 1) => void }) {
  const untouched: PictureState = { of: picture, view: WHOLE_PICTURE, swipe: 0, isDragging: false };
  const [stored, setStored] = useState(untouched);
  // Setting state while rendering makes React render again before the children do, so a new
  // picture isn't drawn with the zoom of the last one. The next pass finds equal names and doesn't
  // set it again.
  if (stored.of !== picture) setStored(untouched);
  const { view, swipe, isDragging } = stored;
  const touch = useRef<DragStart | null>(null);
  const mouse = useRef<(DragStart & { hasMoved: boolean }) | null>(null);
  /** The click that ends a drag is none. */
  const ignoresClick = useRef(false);

  // Merges into the latest state, so two changes before the next render don't undo each other.
  const change = (next: (before: PictureState) => Partial<PictureState>) =>
    setStored((before) => ({ ...before, ...next(before) }));

  // Counts from the pan at the start of the drag, not from the last move: with a start of 10 and a
  // finger 30 further on, x is 40, however many events came between.
  const panBy = ({ pan }: DragStart, offset: Offset) =>
    change((before) => ({ view: { ...before.view, pan: { x: pan.x + offset.x, y: pan.y + offset.y } } }));

  const onTouchStart = ({ touches }: TouchEvent) => {
    const finger = touches[0];
    // A second finger ends the drag, since `touches` lists all that are still down.
    touch.current = finger && touches.length === 1 ? { at: pointOf(finger), pan: view.pan } : null;
    change(() => ({ swipe: 0, isDragging: touch.current !== null && isZoomed(view) }));
  };

  const onTouchMove = ({ touches }: TouchEvent) => {
    const finger = touches[0];
    if (!touch.current || !finger) return;
    const offset = offsetBetween(touch.current.at, pointOf(finger));
    if (isZoomed(view)) panBy(touch.current, offset);
    else if (canStep) change(() => ({ swipe: swipeOffset(offset) }));
  };

  const onTouchEnd = ({ changedTouches }: TouchEvent) => {
    // The lifted finger is no longer in `touches`, only in `changedTouches`.
    const finger = changedTouches[0];
    const start = touch.current;
    touch.current = null;
    change(() => ({ swipe: 0, isDragging: false }));
    if (!start || !finger || isZoomed(view) || !canStep) return;
    // From x 200 to 140 the offset is -60, which gives 1, the next picture; an offset of -40 is
    // too short and gives 0.
    const step = swipeStep(offsetBetween(start.at, pointOf(finger)));
    if (step) onStep(step);
  };

  const onTouchCancel = () => {
    touch.current = null;
    change(() => ({ swipe: 0, isDragging: false }));
  };

  const onMouseDown = (event: MouseEvent) => {
    if (event.button !== 0 || !isZoomed(view)) return;
    // Keeps the browser from dragging the image or selecting text instead.
    event.preventDefault();
    mouse.current = { at: pointOf(event), pan: view.pan, hasMoved: false };
    change(() => ({ isDragging: true }));
  };

  const onMouseMove = (event: MouseEvent) => {
    if (!mouse.current) return;
    const offset = offsetBetween(mouse.current.at, pointOf(event));
    // Stays true even if the pointer comes back to where it began. A distance of 3 still counts as
    // a click, 4 doesn't.
    if (Math.max(Math.abs(offset.x), Math.abs(offset.y)) > CLICK_TREMBLE) mouse.current.hasMoved = true;
    panBy(mouse.current, offset);
  };

  const endMouseDrag = () => {
    // Leaving the viewer after the button was released finds no drag, and so can't reset the flag
    // too early.
    if (!mouse.current) return;
    ignoresClick.current = mouse.current.hasMoved;
    mouse.current = null;
    change(() => ({ isDragging: false }));
    // The click follows the release before this timer runs, so it still sees the flag. The next
    // click doesn't, even if the drag ended outside without one.
    setTimeout(() => {
      ignoresClick.current = false;
    });
  };

  return {
    view,
    swipe,
    isDragging,
    ignoresClick,
    setView: (next: (before: ZoomView) => ZoomView) => change((before) => ({ view: next(before.view) })),
    touchHandlers: { onTouchStart, onTouchMove, onTouchEnd, onTouchCancel },
    pictureHandlers: { onMouseDown },
    viewerHandlers: { onMouseMove, onMouseUp: endMouseDrag, onMouseLeave: endMouseDrag },
  };
}
