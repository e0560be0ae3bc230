import type { LucideIcon } from 'lucide-react';
import type { KeyboardEvent, ReactNode } from 'react';
import { classes } from '../kit/classes';
import { Icon } from '../kit/Icon';
import css from './Segments.module.css';

export interface Segment<Value> {
  value: Value;
  label: ReactNode;
  /** The tooltip. */
  title?: string;
  icon?: LucideIcon;
  /** A count or a dot after the words. */
  extra?: ReactNode;
  /** An attribute by which journeys find this part. */
  marker?: `data-qel-${string}`;
}

interface SegmentsProps<Value> {
  /** What is chosen here, read aloud. */
  label: string;
  segments: readonly Segment<Value>[];
  value: Value;
  onChange: (value: Value) => void;
  /** tabs: another part of the screen appears; choice: a setting changes. */
  kind?: 'tabs' | 'choice';
  /** even: equal parts over the whole width; free: as wide as their words; column: one under the other. */
  fit?: 'even' | 'free' | 'column';
  /** words: no track, only a stroke under the chosen part. */
  look?: 'track' | 'words';
  /** An attribute that carries each part's value, for journeys. */
  mark?: `data-${string}`;
  disabled?: boolean;
  className?: string;
}

/** One of a few: a sunk track, the chosen part raised. */
export function Segments<Value extends string | number>({
  label,
  segments,
  value,
  onChange,
  kind = 'choice',
  fit = 'even',
  look = 'track',
  mark,
  disabled,
  className,
}: SegmentsProps<Value>) {
  const isColumn = fit === 'column';
  const track = {
    role: kind === 'tabs' ? 'tablist' : 'radiogroup',
    'aria-label': label,
    'aria-orientation': isColumn ? ('vertical' as const) : undefined,
  };
  const segmentRole = (chosen: boolean) =>
    kind === 'tabs' ? { role: 'tab', 'aria-selected': chosen } : { role: 'radio', 'aria-checked': chosen };
  const stop = segments.some((segment) => segment.value === value) ? value : segments[0]?.value;

  // The whole track is one stop of the Tab key; arrows walk inside it.
  const walk = (event: KeyboardEvent<HTMLElement>) => {
    const step = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 }[event.key];
    if (!step) return;
    event.preventDefault();
    const place = segments.findIndex((segment) => segment.value === value);
    const next = (place + step + segments.length) % segments.length;
    const segment = segments[next];
    if (!segment) return;
    onChange(segment.value);
    (event.currentTarget.parentElement?.children[next] as HTMLElement | undefined)?.focus();
  };

  return (
    <div {...track} className={classes(css.track, css[fit], look === 'words' && css.words, className)}>
      {segments.map((segment) => (
        <button
          key={segment.value}
          type="button"
          {...segmentRole(segment.value === value)}
          {...(mark && { [mark]: segment.value })}
          {...(segment.marker && { [segment.marker]: 'true' })}
          title={segment.title}
          tabIndex={segment.value === stop ? 0 : -1}
          className={classes(segment.value === value ? css.chosen : css.segment, !isColumn && 'qel-touch-area-coarse')}
          disabled={disabled}
          onKeyDown={walk}
          onClick={() => onChange(segment.value)}
        >
          {segment.icon && <Icon of={segment.icon} size={isColumn ? 20 : 16} />}
          {segment.label}
          {segment.extra}
        </button>
      ))}
    </div>
  );
}
