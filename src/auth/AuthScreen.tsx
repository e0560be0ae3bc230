/*
 * Lays out one form for two modes, signing in and registering. The values, the checks and the
 * submission belong to `useSignInForm`: fields and buttons call its `form`, and the new `state`
 * comes back to choose the headings, labels and errors. Besides the form there are a section for
 * the server's address, which can be folded away, and a sheet about lost passwords.
 */
import { Lock, Server, ShieldCheck } from 'lucide-react';
import { useState } from 'react';
import { TextField } from '../widgets/fields/TextField';
import { Button } from '../widgets/kit/Button';
import { ErrorLine } from '../widgets/kit/ErrorLine';
import { Icon } from '../widgets/kit/Icon';
import { Logo } from '../widgets/kit/Logo';
import { PrimaryBtn } from '../widgets/kit/PrimaryBtn';
import { Sheet } from '../widgets/panels/Sheet';
import css from './AuthScreen.module.css';
import { CredentialFields } from './CredentialFields';
import { compactRules, type SignInState } from './signInForm';
import { compactFields, lostPassword } from './texts';
import { useSignInForm } from './useSignInForm';

/** Signing in and registering on a phone. */
export function AuthScreen() {
  // Whether the address section is open is kept by the hook, unlike the sheet below, which
  // concerns this screen alone.
  const { form, state, message, submit, serverOpen, setServerOpen } = useSignInForm(compactRules);
  const [forgotOpen, setForgotOpen] = useState(false);
  // Two modes are assumed: whatever isn't 'login' is shown as registering, and the switch under
  // the form goes to the other one.
  const isLogin = state.mode === 'login';

  // `noValidate` turns off the browser's own checks and bubbles, so errors appear as `message` in
  // the page. The button for a lost password sits inside the form and needs `type="button"`, or it
  // would submit it. The server's address is outside the form: Enter or leaving the field saves it
  // without signing in, and both may happen for one edit.
  return (
    <main className={css.screen}>
      <div className="qel-chat-pattern-layer" />
      <Logo className={css.logo} />
      <h1>{isLogin ? 'С возвращением' : 'Создать аккаунт'}</h1>
      <p className={css.motto}>
        <Icon of={ShieldCheck} size={16} />
        Приватный мессенджер для своего круга
      </p>

      <form className={css.form} onSubmit={submit} noValidate>
        <CredentialFields
          form={form}
          state={state}
          texts={compactFields}
          passwordPrefix={<Icon of={Lock} size={20} />}
          forgot={
            <button type="button" data-qel-forgot-password-toggle="true" onClick={() => setForgotOpen(true)}>
              Забыли пароль?
            </button>
          }
        />
        {message && <ErrorLine className={css.message}>{message}</ErrorLine>}
        <PrimaryBtn type="submit" size="large" className={css.submit} busy={state.busy}>
          {submitLabel(state)}
        </PrimaryBtn>
      </form>

      <Button look="plain" className={css.switch} onClick={() => form.setMode(isLogin ? 'register' : 'login')}>
        <span>{isLogin ? 'Нет аккаунта?' : 'Уже есть аккаунт?'}</span> {isLogin ? 'Зарегистрироваться' : 'Войти'}
      </Button>

      <div className={css.server}>
        <Button look="plain" icon={Server} aria-expanded={serverOpen} onClick={() => setServerOpen(!serverOpen)}>
          {serverOpen ? 'Скрыть адрес сервера' : 'Настроить сервер'}
        </Button>
        {serverOpen && (
          <div ref={showWhole} className={css.address}>
            <TextField
              aria-label="Адрес сервера"
              type="url"
              enterKeyHint="done"
              placeholder={__QEL_DEFAULT_SERVER__ || 'https://qel.example'}
              invalid={state.serverError !== null}
              value={state.serverAddress}
              onChange={(serverAddress) => form.edit({ serverAddress })}
              onEnter={() => void form.saveServer()}
              onBlur={() => void form.saveServer()}
            />
            {state.serverError && <ErrorLine>{state.serverError}</ErrorLine>}
            <Button look="plain" data-qel-reset-server="true" onClick={() => void form.resetServer()}>
              Сбросить по умолчанию
            </Button>
          </div>
        )}
      </div>

      <Sheet
        open={forgotOpen}
        onClose={() => setForgotOpen(false)}
        title="Забыли пароль?"
        foot={
          <PrimaryBtn size="large" onClick={() => setForgotOpen(false)}>
            Понятно
          </PrimaryBtn>
        }
        data-qel-forgot-password-card="true"
      >
        <div className={css.explanation}>
          {lostPassword.compact.map((paragraph) => (
            <p key={paragraph}>{paragraph}</p>
          ))}
        </div>
      </Sheet>
    </main>
  );
}

/** On a small phone it opens below the edge of the screen. */
function showWhole(opened: HTMLElement | null) {
  // As a ref it gets the element when the section opens and null when it closes. It stays outside
  // the component to be the same function at each render; a new one would be called again and
  // scroll with each typed character. 'nearest' moves nothing if the section is already in full
  // view.
  opened?.scrollIntoView({ block: 'nearest' });
}

function submitLabel({ mode, busy, status }: SignInState): string {
  // A status, when there is one, replaces the general text. With an empty status, signing in shows
  // «Вход…» and registering «Подождите…».
  if (busy) return status || (mode === 'login' ? 'Вход…' : 'Подождите…');
  return mode === 'login' ? 'Войти' : 'Зарегистрироваться';
}
