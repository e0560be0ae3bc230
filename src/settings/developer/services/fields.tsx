import { Eye, EyeOff, Trash2 } from 'lucide-react';
import { type ComponentProps, type ReactNode, useId, useState } from 'react';
import { FieldLabel } from '../../../widgets/fields/FieldLabel';
import { Select } from '../../../widgets/fields/Select';
import { TextField } from '../../../widgets/fields/TextField';
import { IconButton } from '../../../widgets/kit/IconButton';
import css from './fields.module.css';

type InputProps = ComponentProps<typeof TextField>;

/** A name or an address: nothing for the browser to correct or to fill in. */
export function SettingField({ label, ...input }: InputProps & { label: string }) {
  const id = useId();
  return (
    <div className={css.field}>
      <FieldLabel htmlFor={id}>{label}</FieldLabel>
      <TextField id={id} autoComplete="off" spellCheck={false} {...input} />
    </div>
  );
}

interface SecretFieldProps extends InputProps {
  label: string;
  /** What the server holds now, under the label. */
  state?: string;
  /** For "Показать ключ" and "Скрыть ключ". */
  noun: 'ключ' | 'токен' | 'секрет';
  /** The button that deletes the stored secret; none while there is nothing to delete. */
  clear?: false | { label: string; disabled: boolean; onClick: () => void };
}

/** Holds only what is being typed: a stored secret never comes back from the server. */
export function SecretField({ label, state, noun, clear, ...input }: SecretFieldProps) {
  const id = useId();
  const [isShown, setIsShown] = useState(false);

  return (
    <div className={css.field}>
      <FieldLabel htmlFor={id} hint={state}>
        {label}
      </FieldLabel>
      <div className={css.secret}>
        <TextField
          {...input}
          id={id}
          type={isShown ? 'text' : 'password'}
          // Keeps the browser from filling in the account's password.
          autoComplete="one-time-code"
          spellCheck={false}
          suffix={
            <IconButton
              icon={isShown ? EyeOff : Eye}
              label={`${isShown ? 'Скрыть' : 'Показать'} ${noun}`}
              onClick={() => setIsShown(!isShown)}
            />
          }
        />
        {clear && <IconButton danger icon={Trash2} {...clear} />}
      </div>
    </div>
  );
}

interface ChoiceFieldProps<Value> {
  label: string;
  options: readonly { value: Value; label: string }[];
  value: Value;
  onChange: (value: Value) => void;
}

export function ChoiceField<Value extends string | number>(props: ChoiceFieldProps<Value>) {
  const { label, options, value, onChange, ...attributes } = props;
  const id = useId();
  const choose = (index: number) => onChange(options[index]?.value ?? value);

  return (
    <div>
      <FieldLabel htmlFor={id}>{label}</FieldLabel>
      <Select {...attributes} id={id} value={value} onChange={(event) => choose(event.target.selectedIndex)}>
        {options.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </Select>
    </div>
  );
}

/** Side by side where there is room. */
export function FieldPair({ children }: { children: ReactNode }) {
  return <div className={css.pair}>{children}</div>;
}
