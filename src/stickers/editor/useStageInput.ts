/*
 * Turns pointer and key events on the stage into pans, brush strokes and wand clicks, and tracks
 * the aim to be shown. Both kinds of input pass through the same press, move and release steps,
 * which take screen coordinates and convert them to picture points for the editor. The drag in
 * progress decides which device may act until it is released. Pan values go out through onPan and
 * come back in the view.
 */
import { type KeyboardEvent, type PointerEvent, type RefObject, useRef, useState } from 'react';
import { clamp } from '../../core/tools/clamp';
import type { BgEditor, Point } from './bgEditor';
import { toPicturePoint, type View } from './stageView';
import { isBrush, type ToolSettings } from './tools';

const MIDDLE_BUTTON = 1;
/** In screen pixels; with Shift held, one. */
const KEY_STEP = 12;
const ARROWS: Record<string, Point> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

export const isPressKey = ({ key }: KeyboardEvent) => key === ' ' || key === 'Enter';

interface StageInputOptions {
  editor: BgEditor;
  canvas: RefObject<HTMLCanvasElement | null>;
  settings: ToolSettings;
  view: View;
  blocked: boolean;
  onPan(pan: Point): void;
}

/** A pointer's id, or the keyboard. */
type Device = number | 'keys';

/** Where the tool would act, measured from the stage's corner. */
type Aim = Point & { device: Device };

/**
 * Pointers and keys on the stage. Arrows move the aim, and Space or Enter stand for the mouse button.
 * A drag belongs to the device that began it: a second finger would otherwise draw a line to itself.
 */
export function useStageInput({ editor, canvas, settings, view, blocked, onPan }: StageInputOptions) {
  const [aim, setAim] = useState<Aim | null>(null);
  // A ref, because the next event may come before React renders again and must already see the
  // drag. A panOrigin marks a pan; without one the drag is a brush stroke.
  const drag = useRef<{ device: Device; panOrigin?: Point } | null>(null);
  const { tool } = settings;

  function press(device: Device, at: Point, pans: boolean): void {
    const picture = canvas.current;
    const point = picture && toPicturePoint(picture, at);
    if (blocked || drag.current || !point) return;

    if (pans) {
      // The origin is fixed at the press, so moves don't accumulate errors. With the pointer at
      // 300 and a pan of 40 it is 260; moving to 310 then gives a pan of 50.
      drag.current = { device, panOrigin: { x: at.x - view.pan.x, y: at.y - view.pan.y } };
    } else if (isBrush(tool)) {
      // A stroke may begin outside the picture and be drawn into it, unlike the wand, which needs
      // a pixel to start from.
      drag.current = { device };
      editor.startStroke(point, { mode: tool, radius: settings.brushSize, soft: settings.softEdge });
    } else if (isInside(point, picture)) {
      // No drag is recorded here, so moving on with the button held erases nothing more.
      editor.eraseWithWand(point, settings);
    }
  }

  function move(device: Device, at: Point, stage: HTMLElement): void {
    if (drag.current && drag.current.device !== device) return;
    const corner = stage.getBoundingClientRect();
    setAim({ x: at.x - corner.left, y: at.y - corner.top, device });
    if (!drag.current) return;

    // The drag's own panOrigin decides, not the current tool: the middle button pans while a brush
    // is chosen.
    const { panOrigin } = drag.current;
    const point = canvas.current && toPicturePoint(canvas.current, at);
    if (panOrigin) onPan({ x: at.x - panOrigin.x, y: at.y - panOrigin.y });
    else if (point) editor.extendStroke(point);
  }

  function release(device: Device): void {
    // Lost capture follows a pointer's release, so this runs twice for one drag. The second call
    // finds no drag and leaves the editor alone.
    if (drag.current?.device !== device) return;
    drag.current = null;
    editor.endStroke();
  }

  const hideAim = (device: Device) => setAim((shown) => (shown?.device === device ? null : shown));
  const releasePointer = (event: PointerEvent) => release(event.pointerId);

  function onPointerDown(event: PointerEvent<HTMLElement>): void {
    if (event.button > MIDDLE_BUTTON) return;
    // The middle button would start the browser's own scrolling.
    if (event.button === MIDDLE_BUTTON) event.preventDefault();
    // With capture, moves and the release still arrive here after the pointer has left the stage.
    try {
      event.currentTarget.setPointerCapture(event.pointerId);
    } catch {
      // The pointer is gone already; its press still counts.
    }
    // Moving first puts the aim under a finger that never hovered. The drag starts afterwards, so
    // this move doesn't extend the new stroke.
    move(event.pointerId, placeOf(event), event.currentTarget);
    press(event.pointerId, placeOf(event), tool === 'pan' || event.button === MIDDLE_BUTTON);
  }

  function onKeyDown(event: KeyboardEvent<HTMLElement>): void {
    const arrow = ARROWS[event.key];
    if (!arrow && !isPressKey(event)) return;
    event.preventDefault();
    const step = event.shiftKey ? 1 : KEY_STEP;
    const [dx, dy] = arrow ? [arrow.x * step, arrow.y * step] : [0, 0];
    if (tool === 'pan') {
      onPan({ x: view.pan.x + dx, y: view.pan.y + dy });
      return;
    }

    const stage = event.currentTarget.getBoundingClientRect();
    // Keys continue from the last aim, even a pointer's, or else from the centre. On a stage 600
    // wide ArrowRight goes from 300 to 312, and the clamp stops it at 600.
    const from = aim ?? { x: stage.width / 2, y: stage.height / 2 };
    const at = {
      x: stage.left + clamp(from.x + dx, 0, stage.width),
      y: stage.top + clamp(from.y + dy, 0, stage.height),
    };
    move('keys', at, event.currentTarget);
    // A held key repeats its event, and the wand would erase again each time. Arrows pressed while
    // Space is down extend the stroke through move.
    if (!arrow && !event.repeat) press('keys', at, false);
  }

  return {
    aim,
    handlers: {
      onPointerDown,
      onPointerMove: (event: PointerEvent<HTMLElement>) => move(event.pointerId, placeOf(event), event.currentTarget),
      onPointerUp: releasePointer,
      onPointerCancel: releasePointer,
      onLostPointerCapture: releasePointer,
      onPointerLeave: (event: PointerEvent) => hideAim(event.pointerId),
      onKeyDown,
      onKeyUp: (event: KeyboardEvent) => isPressKey(event) && release('keys'),
      // Once focus is gone the key's release is reported elsewhere, and the stroke would stay
      // open.
      onBlur: () => {
        release('keys');
        hideAim('keys');
      },
    },
  };
}

const placeOf = (event: PointerEvent): Point => ({ x: event.clientX, y: event.clientY });

/**
 * Pixel centres are whole numbers, so a picture 100 wide spans -0.5 to 99.5.
 */
const isInside = ({ x, y }: Point, { width, height }: HTMLCanvasElement) =>
  x >= -0.5 && y >= -0.5 && x <= width - 0.5 && y <= height - 0.5;
