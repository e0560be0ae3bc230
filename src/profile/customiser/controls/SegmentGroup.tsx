import type { ReactNode } from 'react';
import { Segments } from '../../../widgets/fields/Segments';
import type { Preset } from '../../presets/preset';
import { Group } from './Group';
import css from './SegmentGroup.module.css';

interface SegmentGroupProps<Row extends Preset> {
  label: string;
  rows: readonly Row[];
  value: Row['id'];
  onChoose: (id: Row['id']) => void;
  /** The row's name, unless this says something else. */
  text?: (row: Row) => string;
  tooltip?: (row: Row) => string;
  /** An attribute that carries each row's id. */
  mark?: `data-qel-${string}`;
  children?: ReactNode;
}

/** A few presets in one track, under their label. */
export function SegmentGroup<Row extends Preset>(props: SegmentGroupProps<Row>) {
  const { label, rows, value, onChoose, text, tooltip, mark, children } = props;
  return (
    <Group title={label}>
      <Segments<Row['id']>
        label={label}
        fit="free"
        className={css.track}
        segments={rows.map((row) => ({ value: row.id, label: text?.(row) ?? row.name, title: tooltip?.(row) }))}
        value={value}
        onChange={onChoose}
        mark={mark}
      />
      {children}
    </Group>
  );
}
