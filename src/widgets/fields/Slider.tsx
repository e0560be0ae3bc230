/*
 * Draws a native range input and hands its relative position to the stylesheet as the custom
 * property `--part`. The caller holds the number: a move is reported through `onChange`, and the
 * input follows once that number comes back as `value`.
 */
import type { ComponentProps, CSSProperties } from 'react';
import { classes } from '../kit/classes';
import css from './Slider.module.css';

interface SliderProps extends Omit<ComponentProps<'input'>, 'onChange' | 'value' | 'type' | 'min' | 'max'> {
  value: number;
  min: number;
  max: number;
  onChange: (value: number) => void;
  label: string;
  /** The value in words, such as "70%". */
  valueText?: string;
}

export function Slider({ value, min, max, onChange, label, valueText, className, style, ...attributes }: SliderProps) {
  // 0 at `min`, 1 at `max`: 30 between 20 and 40 gives 0.5. An empty range gives 0 instead of a
  // division by zero.
  const part = max > min ? (value - min) / (max - min) : 0;
  return (
    <input
      {...attributes}
      type="range"
      className={classes(css.slider, className)}
      style={{ ...style, '--part': part } as CSSProperties}
      min={min}
      max={max}
      value={value}
      onChange={(event) => onChange(event.target.valueAsNumber)}
      aria-label={label}
      aria-valuetext={valueText}
    />
  );
}
