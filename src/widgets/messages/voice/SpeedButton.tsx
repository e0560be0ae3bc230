/*
 * A button that shows the playback rate from a shared store and moves it on when pressed, so all
 * such buttons change together.
 */
import type { ComponentProps } from 'react';
import { useStore } from 'zustand';
import { classes } from '../../kit/classes';
import { cycleRate, playbackRate } from './playbackRate';
import css from './SpeedButton.module.css';

/** The speed of all notes. */
export function SpeedButton({ className, ...attributes }: ComponentProps<'button'>) {
  const rate = useStore(playbackRate);
  return (
    <button
      type="button"
      title="Скорость воспроизведения"
      aria-label={`Скорость воспроизведения ${rate}x`}
      {...attributes}
      className={classes(css.speed, className)}
      onClick={(event) => {
        // A voice note toggles when pressed anywhere; without this, changing the speed would also
        // start or pause it.
        event.stopPropagation();
        cycleRate();
      }}
    >
      {rate}x
    </button>
  );
}
