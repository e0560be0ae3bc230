import { useId } from 'react';
import css from './OptionRow.module.css';

interface OptionRowProps<Value extends string> {
  label: string;
  /** The attribute that carries each button's value. */
  mark: `data-${string}`;
  options: Readonly<Record<Value, string>>;
  value: Value;
  onChange: (value: Value) => void;
}

/** A few values side by side, the current one in the accent colour. */
export function OptionRow<Value extends string>({ label, mark, options, value, onChange }: OptionRowProps<Value>) {
  const id = useId();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a row everywhere
    <div role="group" aria-labelledby={id} className={css.row}>
      <span id={id}>{label}</span>
      <div className={css.track}>
        {(Object.entries(options) as [Value, string][]).map(([option, text]) => (
          <button
            key={option}
            type="button"
            className="qel-touch-area"
            aria-pressed={option === value}
            onClick={() => onChange(option)}
            {...{ [mark]: option }}
          >
            {text}
          </button>
        ))}
      </div>
    </div>
  );
}
