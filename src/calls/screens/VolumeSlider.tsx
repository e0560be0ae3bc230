import type { ReactNode } from 'react';
import { Slider } from '../../widgets/kit/Slider';
import css from './VolumeSlider.module.css';

interface VolumeSliderProps {
  /** Whose volume it is, read aloud. */
  label: string;
  /** Stands before the value in the tooltip. */
  title: string;
  value: number;
  onChange: (value: number) => void;
  /** In front of it. */
  sign?: ReactNode;
}

/** From silence to twice as loud, with its number. */
export function VolumeSlider({ label, title, value, onChange, sign }: VolumeSliderProps) {
  const percent = `${value}%`;
  return (
    <span className={css.volume}>
      {sign}
      <Slider
        label={label}
        title={`${title}: ${percent}`}
        valueText={percent}
        min={0}
        max={200}
        value={value}
        onChange={onChange}
      />
      <output>{percent}</output>
    </span>
  );
}
