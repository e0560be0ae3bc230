import type { ReactNode } from 'react';
import { Slider } from '../../widgets/fields/Slider';
import css from './VolumeSlider.module.css';

interface VolumeSliderProps {
  /** The slider's accessible name. */
  label: string;
  /** Stands before the value in the tooltip. */
  title: string;
  value: number;
  onChange: (value: number) => void;
  /** An icon before the slider. */
  sign?: ReactNode;
}

/** A volume from 0 to 200 %, with its value beside it. */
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
