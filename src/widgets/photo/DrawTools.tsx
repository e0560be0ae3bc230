/*
 * Lets the person choose the tool, size and colour for drawing. The brush is one object owned by
 * the parent, and each control sends back a copy with a single field replaced, so the other two
 * survive a change.
 */
import type { CSSProperties } from 'react';
import { Segments } from '../fields/Segments';
import { Slider } from '../fields/Slider';
import { classes } from '../kit/classes';
import css from './PhotoTools.module.css';
import { BRUSH_COLORS } from './snapshot';
import type { Brush } from './usePhotoGestures';

/**
 * `as const` keeps the values as literal types, so that the chosen one fits `brush.tool`.
 */
const TOOLS = [
  { value: 'brush', label: 'Кисть' },
  { value: 'mosaic', label: 'Замазать (мозаика)', marker: 'data-qel-photo-mosaic-tool' },
] as const;

interface DrawToolsProps {
  brush: Brush;
  onChange: (brush: Brush) => void;
}

/**
 * The size is a fraction, shown as a percentage: 0.025 is read out as "2,5%". One decimal place is
 * enough for steps of 0.005 and hides rounding noise, as 0.07 * 100 gives slightly more than 7.
 * With the mosaic the colours only get another class: they can still be pressed, and the colour is
 * kept for the brush.
 */
export function DrawTools({ brush, onChange }: DrawToolsProps) {
  return (
    <>
      <Segments
        label="Инструмент"
        segments={TOOLS}
        value={brush.tool}
        onChange={(tool) => onChange({ ...brush, tool })}
      />
      <div className={css.size}>
        <span aria-hidden="true">Размер</span>
        <Slider
          label="Размер"
          min={0.01}
          max={0.08}
          step={0.005}
          value={brush.size}
          valueText={`${(brush.size * 100).toLocaleString('ru', { maximumFractionDigits: 1 })}%`}
          onChange={(size) => onChange({ ...brush, size })}
        />
      </div>
      <div className={classes(css.colours, brush.tool === 'mosaic' && css.unused)}>
        {BRUSH_COLORS.map((color) => (
          <button
            key={color}
            type="button"
            style={{ '--own': color } as CSSProperties}
            aria-label={`Цвет ${color}`}
            aria-pressed={brush.color === color}
            onClick={() => onChange({ ...brush, color })}
          />
        ))}
      </div>
    </>
  );
}
