/*
 * Small controls that act on the engine of this device directly. Each one subscribes to the few
 * state values that it shows, and its handler calls a method of the engine. No control keeps a
 * copy of its own, so what it shows changes only when the engine's state does.
 */
import { Volume2, VolumeX } from 'lucide-react';
import type { ComponentProps } from 'react';
import { Slider } from '../../widgets/fields/Slider';
import { IconButton } from '../../widgets/kit/IconButton';
import type { MediaPlayerEngine } from '../engine/MediaPlayerEngine';
import type { VisualizerMode } from '../engine/playerState';
import { useMediaPlayerEngine } from '../engine/useMediaPlayerEngine';
import { Choice, GhostButton } from './GhostButton';
import css from './localControls.module.css';

interface EngineProps {
  engine: MediaPlayerEngine;
}

/**
 * The order in which clicks go round: bars, wave, off, and bars again. The record type demands an
 * entry for every mode, so a new mode won't compile until it has a successor here.
 */
const NEXT_VISUALIZER_MODE: Record<VisualizerMode, VisualizerMode> = { bars: 'wave', wave: 'off', off: 'bars' };

export function MuteButton({ engine, label }: EngineProps & { label: string }) {
  // A volume of 0 shows the crossed-out icon too, even when the engine isn't muted.
  const isSilent = useMediaPlayerEngine(engine, ({ muted, volume }) => muted || volume === 0);
  return (
    <IconButton size="small" icon={isSilent ? VolumeX : Volume2} label={label} onClick={() => engine.toggleMute()} />
  );
}

export function VolumeControl({ engine, muteLabel }: EngineProps & { muteLabel: string }) {
  // While muted the slider stands at 0, though the engine's own volume is left as it is. A volume
  // of 0.5 reads "50%".
  const level = useMediaPlayerEngine(engine, ({ muted, volume }) => (muted ? 0 : volume));
  return (
    <span className={css.volume}>
      <MuteButton engine={engine} label={muteLabel} />
      <Slider
        label="Громкость"
        min={0}
        max={1}
        step={0.02}
        value={level}
        valueText={`${Math.round(level * 100)}%`}
        onChange={(volume) => engine.setVolume(volume)}
      />
    </span>
  );
}

/** Draws nothing while there is nothing to choose from. */
export function QualityChoice({ engine, ...attributes }: EngineProps & Pick<ComponentProps<'select'>, 'className'>) {
  const options = useMediaPlayerEngine(engine, (state) => state.availableQualities);
  const selected = useMediaPlayerEngine(engine, (state) => state.selectedQuality);
  if (options.length === 0) return null;
  return (
    <Choice
      {...attributes}
      label="Разрешение видео"
      options={options}
      value={selected}
      onChange={(id) => engine.setVideoQuality(id)}
    />
  );
}

/**
 * The text names the mode that is on now, not the one that a click brings.
 */
export function VisualizerButton({ engine, offLabel }: EngineProps & { offLabel: string }) {
  const mode = useMediaPlayerEngine(engine, (state) => state.visualizerMode);
  return (
    <GhostButton onClick={() => engine.setVisualizerMode(NEXT_VISUALIZER_MODE[mode])}>
      {{ bars: 'Спектр', wave: 'Волна', off: offLabel }[mode]}
    </GhostButton>
  );
}
