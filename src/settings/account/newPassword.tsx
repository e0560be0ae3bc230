/*
 * Holds a new password and its repetition, and draws the two inputs for them. A form calls
 * `useNewPassword` and passes the result to `NewPasswordFields` as `value`, so both work on the
 * same state. On submit the form calls `readValid`, which compares the two texts.
 */
import { useId, useState } from 'react';
import { MIN_NEW_PASSWORD_LENGTH, validateNewPassword } from '../../../protocol/crypto/secrets';
import { Failure } from '../../core/failure';
import { PasswordAdvice } from '../../widgets/fields/PasswordAdvice';
import { PasswordField } from './PasswordField';

export type NewPassword = ReturnType<typeof useNewPassword>;

/** A new password, typed twice. */
export function useNewPassword() {
  const [password, setPassword] = useState('');
  const [repeated, setRepeated] = useState('');

  /** Returns the password, or throws what is wrong with it. */
  const readValid = (): string => {
    const mistake = validateNewPassword(password, repeated);
    // Throwing ends the caller's action before anything is sent: `usePasswordChange` calls this
    // while it prepares the arguments of `changePassword`.
    if (mistake) throw new Failure(mistake);
    return password;
  };
  return { password, setPassword, repeated, setRepeated, readValid };
}

interface NewPasswordFieldsProps {
  value: NewPassword;
  /** Of the first field; the second one gets "-2" appended. */
  name: string;
  autoFocus?: boolean;
}

export function NewPasswordFields({ value, name, autoFocus }: NewPasswordFieldsProps) {
  // Links the advice to the first field through `aria-describedby`; a generated id stays unique
  // when several forms are mounted.
  const adviceId = useId();
  return (
    <>
      <PasswordField
        autoFocus={autoFocus}
        aria-describedby={adviceId}
        name={name}
        placeholder={`Новый пароль (минимум ${MIN_NEW_PASSWORD_LENGTH} символов)`}
        autoComplete="new-password"
        value={value.password}
        onChange={value.setPassword}
      />
      <PasswordAdvice id={adviceId} />
      <PasswordField
        name={`${name}-2`}
        placeholder="Повторите новый пароль"
        autoComplete="new-password"
        value={value.repeated}
        onChange={value.setRepeated}
      />
    </>
  );
}
