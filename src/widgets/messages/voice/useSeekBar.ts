/*
 * Turns presses, drags and arrow keys on a bar into seconds for `onSeek`. A press raises a held
 * flag, moves seek while it is up, and the release or a cancel lowers it. The bar keeps no
 * position of its own: `time` and `length` come from the caller at each render.
 */
import { type KeyboardEvent, type PointerEvent, type SyntheticEvent, useRef } from 'react';
import { clamp } from '../../../core/tools/clamp';
import { describeProgress } from './mediaTime';

interface SeekBarOptions {
  label: string;
  time: number;
  length: number;
  onSeek: (seconds: number) => void;
  onGrab?: () => void;
  /** After a tap or a drag. */
  onRelease?: () => void;
}

/**
 * Other keys find no step here and keep their usual effect.
 */
const KEY_STEPS: Record<string, number> = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1 };

/** Attributes of a bar that is tapped or dragged to a place, or moved with the keys of a slider. */
export function useSeekBar({ label, time, length, onSeek, onGrab, onRelease }: SeekBarOptions) {
  const isHeld = useRef(false);

  const seekTo = ({ currentTarget, clientX }: PointerEvent<HTMLElement>) => {
    const { left, width } = currentTarget.getBoundingClientRect();
    // A bar at 100 that is 200 wide, pressed at 150, gives 0.25, or 15 seconds of 60. The minimum
    // of 1 avoids a division by zero.
    const part = (clientX - left) / Math.max(1, width);
    if (length > 0) onSeek(clamp(part, 0, 1) * length);
  };
  const release = (event: PointerEvent<HTMLElement>) => {
    event.stopPropagation();
    // Without a press that took hold, there is nothing to release.
    if (!isHeld.current) return;
    isHeld.current = false;
    onRelease?.();
  };

  return {
    role: 'slider',
    tabIndex: 0,
    'aria-label': label,
    'aria-valuemin': 0,
    'aria-valuemax': Math.round(length),
    'aria-valuenow': Math.round(time),
    'aria-valuetext': describeProgress({ time, length, playing: true }),
    onPointerDown(event: PointerEvent<HTMLElement>) {
      event.stopPropagation();
      if (event.button !== 0) return;
      isHeld.current = true;
      // With the pointer captured, a drag goes on outside the bar.
      event.currentTarget.setPointerCapture(event.pointerId);
      onGrab?.();
      seekTo(event);
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      event.stopPropagation();
      if (isHeld.current) seekTo(event);
    },
    onPointerUp: release,
    onPointerCancel: release,
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      const step = KEY_STEPS[event.key];
      if (!step || length <= 0) return;
      event.preventDefault();
      // One key press moves by a twentieth: 3 seconds in a minute.
      onSeek(clamp(time + (step * length) / 20, 0, length));
    },
    // The row below would take a drag for a swipe.
    onTouchStart: stay,
    onTouchMove: stay,
    onClick: stay,
  };
}

const stay = (event: SyntheticEvent) => event.stopPropagation();
