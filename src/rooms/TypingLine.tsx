import { OneLine } from '../widgets/format/OneLine';
import { TypingDots } from '../widgets/kit/TypingDots';
import css from './TypingLine.module.css';

/** Long names are cut, and the verb stays: without it a name says nothing. */
export function TypingLine({ label }: { label: string }) {
  const end = Math.max(0, label.lastIndexOf(' '));
  return (
    <span className={css.line}>
      {end > 0 && <OneLine text={label.slice(0, end)} />}
      <span className={css.verb}>
        {label.slice(end)}
        <TypingDots />
      </span>
    </span>
  );
}
