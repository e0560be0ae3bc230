/*
 * Draws the inputs of a sign-in form: username and password in both modes, with a display name and
 * password advice added when the mode is not `login`. Values come from `state` and each change
 * goes back through `form.edit`, so the typed text lives in the form's store and outlasts a change
 * of mode. The only state kept here is whether the password is shown. There is no form element
 * here, so `required` and a submit button take effect only inside one that surrounds these fields.
 */
import { AtSign, Eye, EyeOff } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import { FieldLabel } from '../widgets/fields/FieldLabel';
import { PasswordAdvice } from '../widgets/fields/PasswordAdvice';
import { TextField } from '../widgets/fields/TextField';
import { Icon } from '../widgets/kit/Icon';
import { IconButton } from '../widgets/kit/IconButton';
import css from './CredentialFields.module.css';
import type { SignInForm, SignInState } from './signInForm';
import type { FieldTexts } from './texts';

interface CredentialFieldsProps {
  form: SignInForm;
  state: SignInState;
  texts: FieldTexts;
  passwordPrefix?: ReactNode;
  /** The eye keeps its name and is pressed; otherwise its name says what it does next. */
  eyeIsPressed?: boolean;
  /** Leads to what helps with a lost password. */
  forgot: ReactNode;
}

/** Name, display name of newcomers, password. */
export function CredentialFields({ form, state, texts, passwordPrefix, eyeIsPressed, forgot }: CredentialFieldsProps) {
  // Not tied to the mode: while the component stays mounted, a password shown for signing in is
  // also shown for registering.
  const [isShown, setShown] = useState(false);
  // One prefix for the labels, the inputs and the advice. Each suffix must stay the same in `id`,
  // `htmlFor` and `aria-describedby`, or a label loses its input.
  const id = useId();
  const isLogin = state.mode === 'login';
  // Names what the next press does. With `eyeIsPressed` only the tooltip follows it: the label
  // stays 'Показать пароль' and `pressed` tells the state, so the two do not contradict each
  // other.
  const eyeAction = isShown ? 'Скрыть пароль' : 'Показать пароль';

  return (
    <>
      <FieldLabel htmlFor={`${id}-username`} hint={texts.usernameHint}>
        {texts.username}
      </FieldLabel>
      <TextField
        id={`${id}-username`}
        className={css.field}
        name="username"
        autoComplete="username"
        spellCheck={false}
        required
        placeholder="username"
        prefix={<Icon of={AtSign} size={20} />}
        value={state.username}
        onChange={(username) => form.edit({ username })}
      />
      {!isLogin && (
        <>
          <FieldLabel htmlFor={`${id}-name`}>{texts.displayName}</FieldLabel>
          <TextField
            id={`${id}-name`}
            className={css.field}
            name="displayName"
            autoComplete="nickname"
            placeholder={texts.displayNameExample}
            value={state.displayName}
            onChange={(displayName) => form.edit({ displayName })}
          />
        </>
      )}
      {/* Turned round by the styles: after the name, the Tab key goes straight to the password. */}
      <div className={css.password}>
        {!isLogin && <PasswordAdvice id={`${id}-advice`} />}
        <TextField
          id={`${id}-password`}
          aria-describedby={isLogin ? undefined : `${id}-advice`}
          className={css.field}
          name="password"
          type={isShown ? 'text' : 'password'}
          autoComplete={isLogin ? 'current-password' : 'new-password'}
          spellCheck={false}
          required
          placeholder={texts.passwordExample}
          prefix={passwordPrefix}
          suffix={
            <IconButton
              icon={isShown ? EyeOff : Eye}
              label={eyeIsPressed ? 'Показать пароль' : eyeAction}
              title={eyeAction}
              pressed={eyeIsPressed ? isShown : undefined}
              onClick={() => setShown(!isShown)}
            />
          }
          value={state.password}
          onChange={(password) => form.edit({ password })}
        />
        <FieldLabel htmlFor={`${id}-password`} action={isLogin && forgot}>
          Пароль
        </FieldLabel>
      </div>
    </>
  );
}
