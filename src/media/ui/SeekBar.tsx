/*
 * Shows the playing position and lets the user change it by pointer or arrow keys. A press
 * captures the pointer and starts a drag, moves update it, the release seeks, and the loss of
 * capture clears it. During a drag the bar and the time show the dragged place, not `position`.
 * The arrow keys skip the drag and seek at once.
 */
import { type CSSProperties, type KeyboardEvent, type PointerEvent, type ReactNode, useEffect, useState } from 'react';
import { clamp } from '../../core/tools/clamp';
import { formatMediaSec } from '../../widgets/format/times';
import css from './SeekBar.module.css';

const KEY_STEPS_SEC: Record<string, number> = { ArrowLeft: -5, ArrowRight: 5 };

interface SeekBarProps {
  /** What the bar belongs to: a drag doesn't reach over into the next track. */
  trackId?: string;
  position: number;
  duration: number;
  buffered: number;
  disabled?: boolean;
  /** Once for a click or a drag, when the pointer is released. */
  onSeek: (seconds: number) => void;
  /** Follows whether the bar is pressed. It must keep its identity. */
  onHold?: (isHeld: boolean) => void;
  /** Names of `data-qel-` attributes, for the bar and for the position beneath it. */
  marks?: { bar: string; position: string };
  /** Stands between the two times. */
  children?: ReactNode;
}

export function SeekBar(props: SeekBarProps) {
  const { trackId, position, duration, buffered, disabled, onSeek, onHold, marks, children } = props;
  const [drag, setDrag] = useState<{ trackId?: string; seconds: number } | null>(null);
  const canSeek = !disabled && duration > 0;
  // Derived on each render, so a new track or a disabled bar ends the hold at once, even if the
  // old drag is still stored.
  const isHeld = canSeek && drag !== null && drag.trackId === trackId;
  const shown = isHeld ? drag.seconds : position;
  // A duration of 0 gives 0% instead of a division by zero; 30 of 120 seconds gives 25%.
  const percent = (seconds: number) => `${duration > 0 ? clamp((seconds / duration) * 100, 0, 100) : 0}%`;

  // The cleanup reports the release however the hold ends, unmounting included. A new `onHold`
  // function during a hold would report a release and a fresh press.
  useEffect(() => {
    if (!isHeld) return undefined;
    onHold?.(true);
    return () => onHold?.(false);
  }, [isHeld, onHold]);

  // At 50 pixels into a bar 200 wide, a track of 240 seconds gives 60. Places beyond the ends are
  // held to 0 and the duration.
  const timeAt = (event: PointerEvent) => {
    const { left, width } = event.currentTarget.getBoundingClientRect();
    return clamp((event.clientX - left) / Math.max(1, width), 0, 1) * duration;
  };
  const press = (event: PointerEvent) => {
    if (!canSeek || event.button !== 0) return;
    // Capture keeps moves and the release coming here when the pointer leaves the thin bar.
    event.currentTarget.setPointerCapture(event.pointerId);
    setDrag({ trackId, seconds: timeAt(event) });
  };
  const step = (event: KeyboardEvent) => {
    const offset = KEY_STEPS_SEC[event.key];
    if (!offset || !canSeek || event.altKey) return;
    // Stops scrolling, and also makes `shortcutFor` ignore the key, which would otherwise skip a
    // second time.
    event.preventDefault();
    onSeek(clamp(position + offset, 0, duration));
  };

  return (
    <div>
      <div
        {...(marks && { [marks.bar]: 'true' })}
        role="slider"
        tabIndex={canSeek ? 0 : -1}
        className={css.bar}
        style={{ '--played': percent(shown), '--loaded': percent(buffered) } as CSSProperties}
        aria-label="Перемотка"
        aria-disabled={!canSeek}
        aria-valuemin={0}
        aria-valuemax={Math.round(duration)}
        aria-valuenow={Math.round(shown)}
        aria-valuetext={formatMediaSec(shown)}
        onPointerDown={press}
        onPointerMove={(event) => isHeld && setDrag({ trackId, seconds: timeAt(event) })}
        onPointerUp={(event) => isHeld && onSeek(timeAt(event))}
        onLostPointerCapture={() => setDrag(null)}
        onKeyDown={step}
      />
      <div className={css.times}>
        <time {...(marks && { [marks.position]: 'true' })}>{formatMediaSec(shown)}</time>
        {children}
        <time>{formatMediaSec(duration)}</time>
      </div>
    </div>
  );
}
