import { haptic } from '../../core/native/haptic';
import { Segments } from '../../widgets/fields/Segments';
import { Slider } from '../../widgets/fields/Slider';
import { audioPreferences, useAudioPreference } from '../audioPreferences';

const PRESETS = [
  { value: 35, label: 'Мягк' },
  { value: 70, label: 'Сред' },
  { value: 100, label: 'Макс' },
];
const PRESETS_IN_PERCENT = PRESETS.map(({ value, label }) => ({ value, label: `${label} ${value}%` }));

interface NoiseStrengthProps {
  /** The slider's accessible name. */
  label: string;
  /** For settings. Without it the control is the one of a call's bar, and carries that bar's `data-qel-` marks. */
  showsPercent?: boolean;
  sliderFirst?: boolean;
}

/** The strength of noise suppression: three presets and a slider. */
export function NoiseStrength({ label, showsPercent, sliderFirst }: NoiseStrengthProps) {
  const level = useAudioPreference('noiseSuppressionLevel');
  const choose = (noiseSuppressionLevel: number) => audioPreferences.set({ noiseSuppressionLevel });
  const choosePreset = (preset: number) => {
    haptic();
    choose(preset);
  };
  const presets = (
    <Segments
      label="Сила шумодава"
      segments={showsPercent ? PRESETS_IN_PERCENT : PRESETS}
      value={level}
      onChange={choosePreset}
      mark={showsPercent ? undefined : 'data-qel-ns-preset'}
    />
  );
  return (
    <>
      {!sliderFirst && presets}
      <Slider
        label={label}
        title={`Сила шумоподавления: ${level}%`}
        valueText={`${level}%`}
        min={10}
        max={100}
        step={5}
        value={level}
        onChange={choose}
        data-qel-ns-level-slider={showsPercent ? undefined : 'true'}
      />
      {sliderFirst && presets}
    </>
  );
}
