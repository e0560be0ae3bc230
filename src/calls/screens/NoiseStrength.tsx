import { haptic } from '../../core/native/haptic';
import { Segments } from '../../widgets/kit/Segments';
import { Slider } from '../../widgets/kit/Slider';
import { audioPreferences, useAudioPreference } from '../preferences';

const PRESETS = [
  { value: 35, label: 'Мягк' },
  { value: 70, label: 'Сред' },
  { value: 100, label: 'Макс' },
];
const PRESETS_IN_PERCENT = PRESETS.map(({ value, label }) => ({ value, label: `${label} ${value}%` }));

interface NoiseStrengthProps {
  /** Of the slider, read aloud. */
  label: string;
  /** In settings there is room for it. The bar under a call does without, and has marks for journeys. */
  showsPercent?: boolean;
}

/** How much of what isn't a voice goes: three steps, or anything between. */
export function NoiseStrength({ label, showsPercent }: NoiseStrengthProps) {
  const level = useAudioPreference('noiseSuppressionLevel');
  const choose = (noiseSuppressionLevel: number) => audioPreferences.set({ noiseSuppressionLevel });
  const choosePreset = (preset: number) => {
    haptic();
    choose(preset);
  };
  return (
    <>
      <Segments
        label="Сила шумодава"
        segments={showsPercent ? PRESETS_IN_PERCENT : PRESETS}
        value={level}
        onChange={choosePreset}
        mark={showsPercent ? undefined : 'data-qel-ns-preset'}
      />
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
    </>
  );
}
