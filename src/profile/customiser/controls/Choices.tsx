import type { KeyboardEvent, ReactNode } from 'react';
import { classes } from '../../../widgets/kit/classes';
import { walkButtons } from '../../../widgets/kit/walkButtons';
import type { Preset } from '../../presets/preset';
import css from './Choices.module.css';
import { Group } from './Group';

export interface ChoicesProps<Row extends Preset> {
  label: string;
  rows: readonly Row[];
  value: string | undefined;
  onChoose: (id: Row['id']) => void;
  /** tile: a drawing over a name; line: one line of text; sign: one emoji; sample: its first child is a surface. */
  look?: 'tile' | 'line' | 'sign' | 'sample';
  /** Sets the columns, or their least width as `--column`. */
  className?: string;
  tooltip?: (row: Row) => string;
  children: (row: Row) => ReactNode;
}

/** A grid of presets, each showing what it does. It is one stop of the Tab key; arrows move the focus inside it. */
export function Choices<Row extends Preset>(props: ChoicesProps<Row>) {
  const { label, rows, value, onChoose, look = 'tile', className, tooltip, children } = props;
  const tabStop = rows.find(({ id }) => id === value) ?? rows[0];

  return (
    <div role="toolbar" aria-label={label} className={classes(css.grid, css[look], className)} onKeyDown={moveFocus}>
      {rows.map((row) => (
        <button
          key={row.id}
          type="button"
          title={tooltip?.(row)}
          aria-pressed={row.id === value}
          tabIndex={row === tabStop ? 0 : -1}
          onClick={() => onChoose(row.id)}
        >
          {children(row)}
        </button>
      ))}
    </div>
  );
}

/** Choices under their label. */
export function ChoiceGroup<Row extends Preset>({ end, ...choices }: ChoicesProps<Row> & { end?: ReactNode }) {
  return (
    <Group title={choices.label} end={end}>
      <Choices {...choices} />
    </Group>
  );
}

/** Arrows don't choose: passing over a gallery layout would dissolve the panoramas. */
function moveFocus(event: KeyboardEvent<HTMLElement>) {
  walkButtons(event, getComputedStyle(event.currentTarget).gridTemplateColumns.split(' ').length);
}
