/*
 * Turns pointer events on the stage into crop changes, brush strokes or a closer view. Pressing a
 * finger picks the gesture, moving it reports a live snapshot through `onChange`, and lifting it
 * calls `onRelease`. Fingers and the running gesture live in refs, so the next event sees them
 * without a render; the view is state because it is drawn. Edits are measured as fractions of the
 * canvas, pinches in pixels from the middle of the stage.
 */
import { type PointerEvent, type RefObject, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { clamp } from '../../core/tools/clamp';
import { dragCrop, findGrip, type Grip } from './crop';
import type { PhotoEditSnapshot, Point, Stroke } from './snapshot';
import { pinchView, type TwoFingers, type View, WHOLE_VIEW } from './view';

export type EditorTab = 'crop' | 'draw' | 'filters';
export type Brush = Pick<Stroke, 'tool' | 'color' | 'size'>;

/** A finger that has moved this far (in px) means what it does: a second one no longer makes it a pinch. */
const PINCH_THRESHOLD_PX = 24;

/**
 * `base` is the snapshot from the start of the gesture. Each move is worked out from it anew, so
 * live changes don't pile up.
 */
type Gesture =
  | { kind: 'crop'; base: PhotoEditSnapshot; grip: Grip; from: Point }
  | { kind: 'stroke'; base: PhotoEditSnapshot; stroke: Stroke }
  | { kind: 'pinch'; view: View; from: TwoFingers };

interface PhotoGestures {
  canvas: RefObject<HTMLCanvasElement | null>;
  snapshot: PhotoEditSnapshot;
  tab: EditorTab;
  brush: Brush;
  /** Nothing when a gesture turns out to be none. */
  onChange: (live: PhotoEditSnapshot | null) => void;
  onRelease: () => void;
}

/** One finger or the mouse crops and draws, two fingers look closer. */
export function usePhotoGestures({ canvas, snapshot, tab, brush, onChange, onRelease }: PhotoGestures) {
  // Another tool and a turned picture begin with the whole of it again.
  const sight = `${tab} ${snapshot.rotation}`;
  // The view is stored with the tab and rotation it was made for. When these differ, the whole
  // view counts at once, with no effect to reset it.
  const [looked, setLooked] = useState({ sight, view: WHOLE_VIEW });
  const view = looked.sight === sight ? looked.view : WHOLE_VIEW;
  const fingers = useRef(new Map<number, { start: Point; now: Point }>());
  const gesture = useRef<Gesture | null>(null);

  // On a canvas 300 px wide that begins at 50, a press at 125 gives x = 0.25. The box is measured
  // as displayed, enlargement included.
  const placeOn = ({ clientX, clientY }: { clientX: number; clientY: number }): Point => {
    const box = canvas.current?.getBoundingClientRect();
    return box ? { x: (clientX - box.x) / box.width, y: (clientY - box.y) / box.height } : { x: 0, y: 0 };
  };

  const begin = (at: Point): Gesture | null => {
    if (tab === 'crop') {
      const grip = findGrip(snapshot.crop, at);
      return grip && { kind: 'crop', base: snapshot, grip, from: at };
    }
    // A stroke can't begin outside the picture, though one that has begun may be dragged out and
    // is then held to the edge.
    const isOnPicture = at.x >= 0 && at.x <= 1 && at.y >= 0 && at.y <= 1;
    if (tab !== 'draw' || !isOnPicture) return null;
    return { kind: 'stroke', base: snapshot, stroke: { ...brush, points: [at] } };
  };

  const onPhotoEditorPointerDown = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0) return;
    const at = fromMiddle(event);
    const [other] = fingers.current.values();
    // A third finger is ignored, and so is a second one once the first is clearly cropping or
    // drawing.
    if (other && (fingers.current.size > 1 || hasMeaning(other, gesture.current))) return;

    // Moves and the release keep coming here even when the finger leaves the element.
    event.currentTarget.setPointerCapture(event.pointerId);
    fingers.current.set(event.pointerId, { start: at, now: at });
    if (other) {
      gesture.current = { kind: 'pinch', view, from: [other.now, at] };
      // Takes back the dot or the small crop change the first finger made before the second came
      // down.
      onChange(null);
      return;
    }
    // May be null, as in the filters. The finger is remembered all the same, so a second one can
    // still begin a pinch.
    gesture.current = begin(placeOn(event));
    if (gesture.current?.kind === 'stroke') onChange(withStroke(gesture.current));
  };

  const onPhotoEditorPointerMove = (event: PointerEvent<HTMLElement>) => {
    const finger = fingers.current.get(event.pointerId);
    const going = gesture.current;
    if (!finger || !going) return;
    finger.now = fromMiddle(event);

    // At once, not when React gets round to it: the line has to stay under the finger.
    flushSync(() => {
      if (going.kind === 'pinch') {
        const [one, other] = fingers.current.values();
        const { clientWidth: width, clientHeight: height } = event.currentTarget;
        if (!one || !other) return;
        setLooked({ sight, view: pinchView(going.view, going.from, [one.now, other.now], { width, height }) });
      } else if (going.kind === 'crop') {
        const crop = dragCrop(going.base.crop, going.grip, going.from, clampToPicture(placeOn(event)));
        onChange({ ...going.base, crop });
      } else {
        // A quick finger moves several times between two frames.
        const moves = event.nativeEvent.getCoalescedEvents();
        const places = (moves.length > 0 ? moves : [event]).map((move) => clampToPicture(placeOn(move)));
        // `going` is the object in the ref, so the next move continues from the longer line.
        going.stroke = { ...going.stroke, points: appendPoints(going.stroke.points, places) };
        onChange(withStroke(going));
      }
    });
  };

  const onPhotoEditorPointerUp = (event: PointerEvent<HTMLElement>) => {
    // The finger is forgotten even if no gesture runs. Lifting either finger ends a pinch, and the
    // one left does nothing until another joins it.
    if (!fingers.current.delete(event.pointerId) || !gesture.current) return;
    // A pinch changed only the view, so there is no edit to settle.
    if (gesture.current.kind !== 'pinch') onRelease();
    gesture.current = null;
  };

  return {
    view,
    handlers: {
      onPointerDown: onPhotoEditorPointerDown,
      onPointerMove: onPhotoEditorPointerMove,
      onPointerUp: onPhotoEditorPointerUp,
      onPointerCancel: onPhotoEditorPointerUp,
    },
  };
}

function withStroke({ base, stroke }: { base: PhotoEditSnapshot; stroke: Stroke }): PhotoEditSnapshot {
  return { ...base, strokes: [...base.strokes, stroke] };
}

/** A line between two equal points would not be drawn at all, so the finger that trembles adds none. */
function appendPoints(points: readonly Point[], added: Point[]): readonly Point[] {
  const longer = [...points];
  for (const point of added) {
    // Undefined for an empty list, in which case the point is added.
    const last = longer.at(-1);
    if (point.x !== last?.x || point.y !== last.y) longer.push(point);
  }
  return longer;
}

function clampToPicture({ x, y }: Point): Point {
  return { x: clamp(x, 0, 1), y: clamp(y, 0, 1) };
}

function fromMiddle(event: PointerEvent<HTMLElement>): Point {
  const box = event.currentTarget.getBoundingClientRect();
  return { x: event.clientX - box.x - box.width / 2, y: event.clientY - box.y - box.height / 2 };
}

/**
 * With a gesture running, a move of 20 by 10 px (about 22) still allows a pinch; 20 by 20 (about
 * 28) doesn't.
 */
function hasMeaning({ start, now }: { start: Point; now: Point }, gesture: Gesture | null): boolean {
  return gesture !== null && Math.hypot(now.x - start.x, now.y - start.y) > PINCH_THRESHOLD_PX;
}
