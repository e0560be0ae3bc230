/*
 * Draws the preset buttons and one vertical fader for each band. It holds no gains of its own:
 * they and the chosen preset come from the engine, and a click or a moved fader goes back to it,
 * to return as new state. The one thing it does by itself is scroll into view on mounting.
 */
import { type ComponentProps, useEffect, useRef } from 'react';
import { Slider } from '../../widgets/fields/Slider';
import { classes } from '../../widgets/kit/classes';
import { EQ_BANDS, EQ_PRESETS, MAX_EQ_GAIN_DB } from '../engine/equalizer';
import type { MediaPlayerEngine } from '../engine/MediaPlayerEngine';
import { useMediaPlayerEngine } from '../engine/useMediaPlayerEngine';
import css from './Equalizer.module.css';
import { GhostButton } from './GhostButton';

/**
 * Further section attributes are passed on, but `aria-label` is set after them and so can't be
 * replaced.
 */
interface EqualizerProps extends Omit<ComponentProps<'section'>, 'children'> {
  engine: MediaPlayerEngine;
  compact?: boolean;
  heading?: string;
  /** How a gain reads above its fader. Without it: "+5 дБ". */
  formatGain?: (gain: number) => string;
}

/**
 * Rounds to whole decibels and adds a plus sign to gains above zero: 4.6 reads "+5 дБ", and -3
 * reads "-3 дБ".
 */
const inDecibels = (gain: number) => `${gain > 0 ? '+' : ''}${Math.round(gain)} дБ`;

export function Equalizer({ engine, compact, heading, formatGain = inDecibels, className, ...rest }: EqualizerProps) {
  const gains = useMediaPlayerEngine(engine, (state) => state.eqGains);
  const presetId = useMediaPlayerEngine(engine, (state) => state.eqPresetId);
  const section = useRef<HTMLElement>(null);
  // It opens under the keys, which on a small phone is below the screen's edge.
  useEffect(() => {
    // "nearest" scrolls no further than needed, and not at all if the section is already in view.
    // The empty dependency list limits this to the opening, so moving a fader doesn't scroll the
    // page.
    section.current?.scrollIntoView({ block: 'nearest' });
  }, []);

  return (
    <section
      {...rest}
      ref={section}
      className={classes(css.equalizer, compact && css.compact, className)}
      aria-label="Эквалайзер"
    >
      {heading && <h3>{heading}</h3>}
      <div className={css.presets}>
        {EQ_PRESETS.map(({ id, label }) => (
          <GhostButton key={id} pressed={id === presetId} onClick={() => engine.applyEqPreset(id)}>
            {label}
          </GhostButton>
        ))}
      </div>
      <div className={css.bands}>
        {EQ_BANDS.map(({ label }, band) => {
          // A band without a stored gain stands at 0, so its fader always has a value.
          const gain = gains[band] ?? 0;
          // The label is also the key, so labels must differ between bands. `formatGain` changes
          // only the visible text; the slider's value text stays in decibels.
          return (
            <div key={label} className={css.band}>
              <span>{label}</span>
              <b>{formatGain(gain)}</b>
              <Slider
                label={label}
                aria-orientation="vertical"
                min={-MAX_EQ_GAIN_DB}
                max={MAX_EQ_GAIN_DB}
                value={gain}
                valueText={inDecibels(gain)}
                onChange={(value) => engine.setEqBand(band, value)}
              />
            </div>
          );
        })}
      </div>
    </section>
  );
}
