/*
 * The keys and settings of a player, without any tie to an engine: what they show comes in as
 * props, and clicks and choices go out through the caller's handlers. The row lays out the keys
 * passed as children and, beside them, the settings.
 */
import { Pause, Play, Repeat, Repeat1, RotateCcw, RotateCw } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import type { RepeatMode } from '../../../protocol/media/party';
import { classes } from '../../widgets/kit/classes';
import { IconButton } from '../../widgets/kit/IconButton';
import { Choice } from './GhostButton';
import css from './transport.module.css';

type KeyProps = Omit<ComponentProps<'button'>, 'children'>;

/**
 * Choice ids are text, so 1.25 becomes the id "1.25" with the label "1.25x", and RateChoice turns
 * the id back into a number.
 */
const RATES = [0.5, 0.75, 1, 1.25, 1.5, 2].map((rate) => ({ id: String(rate), label: `${rate}x` }));

interface TransportRowProps {
  compact?: boolean;
  /** The keys that move the film. */
  children: ReactNode;
  /** What is set once and then left alone: at the far end, or on a line of its own. */
  settings?: ReactNode;
}

/**
 * Without settings their wrapper is left out as well, so no empty box takes part in the layout.
 */
export function TransportRow({ compact, children, settings }: TransportRowProps) {
  return (
    <div className={classes(css.row, compact ? css.compact : css.wide)}>
      <div className={css.keys}>{children}</div>
      {settings && <div className={css.settings}>{settings}</div>}
    </div>
  );
}

/**
 * The caller's attributes are spread first, so they can't replace the icon or the label, which
 * must agree with the playing state. Its class name is added to the key's own.
 */
export function PlayButton({ playing, className, ...attributes }: KeyProps & { playing: boolean }) {
  return (
    <IconButton
      {...attributes}
      solid
      look="main"
      className={classes(css.play, className)}
      icon={playing ? Pause : Play}
      label={playing ? 'Пауза' : 'Воспроизвести'}
    />
  );
}

export function SkipButton({ seconds, className, ...attributes }: KeyProps & { seconds: -10 | 10 }) {
  // Only the plus has to be written out: 10 gives "+10", while -10 brings its own sign.
  const signed = seconds > 0 ? `+${seconds}` : seconds;
  return (
    <IconButton
      {...attributes}
      className={classes(css.ten, className)}
      icon={seconds > 0 ? RotateCw : RotateCcw}
      title={`${signed} сек`}
      label={`${signed} секунд`}
    />
  );
}

/**
 * Both "one" and any other mode but "off" show the key as pressed; only the icon tells "one"
 * apart.
 */
export function RepeatButton({ mode, ...attributes }: KeyProps & { mode: RepeatMode }) {
  const icon = mode === 'one' ? Repeat1 : Repeat;
  return <IconButton {...attributes} icon={icon} label={`Повтор: ${mode}`} pressed={mode !== 'off'} />;
}

interface RateChoiceProps {
  rate: number;
  disabled?: boolean;
  onChange: (rate: number) => void;
}

export function RateChoice({ rate, disabled, onChange }: RateChoiceProps) {
  return (
    <Choice
      label="Скорость воспроизведения"
      options={RATES}
      value={rate}
      disabled={disabled}
      onChange={(id) => onChange(Number(id))}
    />
  );
}
