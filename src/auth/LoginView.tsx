/*
 * Draws the wide sign-in screen around one form from `useSignInForm`. The tabs, the credential
 * fields and the server panel read the same `state` and write through the same `form`, while
 * submitting and the message above the fields come from the hook. The view itself only remembers
 * whether the sheet about lost passwords is open. The server panel and the sheet stand outside the
 * form element, so their buttons do not submit a sign-in.
 */
import { Server } from 'lucide-react';
import { useId, useState } from 'react';
import { FieldLabel } from '../widgets/fields/FieldLabel';
import { Segments } from '../widgets/fields/Segments';
import { TextField } from '../widgets/fields/TextField';
import { Button } from '../widgets/kit/Button';
import { ErrorLine } from '../widgets/kit/ErrorLine';
import { Logo } from '../widgets/kit/Logo';
import { PrimaryBtn } from '../widgets/kit/PrimaryBtn';
import { showNotice } from '../widgets/notices/notices';
import { Sheet } from '../widgets/panels/Sheet';
import { CredentialFields } from './CredentialFields';
import css from './LoginView.module.css';
import { type SignInForm, type SignInState, wideRules } from './signInForm';
import { lostPassword, wideFields } from './texts';
import { useSignInForm } from './useSignInForm';

/**
 * The values are the form's own modes, and `as const` keeps them as literals instead of plain
 * strings. Registration is listed first, yet the form starts in `login`, so the second entry is
 * the one chosen at the start.
 */
const MODES = [
  { value: 'register', label: 'Регистрация' },
  { value: 'login', label: 'Вход' },
] as const;

/** Signing in and registering in a wide window. */
export function LoginView() {
  // `wideRules` sets no patience, so the button stays busy until the attempt ends or the mode
  // changes. Signing in leaves a typed address alone, unless no server is set at all: then
  // `submit` has to save it first.
  const { form, state, message, submit, serverOpen, setServerOpen } = useSignInForm(wideRules);
  const [forgotOpen, setForgotOpen] = useState(false);
  // Picks the button's word only while nothing runs, because `busy` comes first. The hook also
  // reports `busy` once a user is signed in, so 'Подождите...' stays until this screen is
  // replaced.
  const isLogin = state.mode === 'login';

  return (
    <main className={css.screen}>
      <div className="qel-chat-pattern-layer" />
      <section className={css.card}>
        <Logo size={64} className={css.logo} />
        <h1>QEL Мессенджер</h1>
        <p className={css.motto}>Закрытый приватный мессенджер для своего круга</p>
        <Segments
          kind="tabs"
          label="Регистрация или вход"
          segments={MODES}
          value={state.mode}
          onChange={form.setMode}
          className={css.modes}
        />
        {message && <ErrorLine className={css.message}>{message}</ErrorLine>}

        <form onSubmit={submit}>
          <CredentialFields
            form={form}
            state={state}
            texts={wideFields}
            eyeIsPressed
            forgot={
              <button type="button" data-qel-auth-forgot-password="true" onClick={() => setForgotOpen(true)}>
                Забыли пароль?
              </button>
            }
          />
          <PrimaryBtn type="submit" className={css.submit} busy={state.busy}>
            {state.busy ? 'Подождите...' : isLogin ? 'Войти в QEL' : 'Создать профиль в QEL'}
          </PrimaryBtn>
        </form>

        <Button
          look="plain"
          size="small"
          icon={Server}
          className={css.serverToggle}
          aria-expanded={serverOpen}
          onClick={() => setServerOpen(!serverOpen)}
        >
          {serverOpen ? 'Скрыть настройки сервера' : 'Настроить адрес сервера'}
        </Button>
        {serverOpen && <ServerPanel form={form} state={state} onDone={() => setServerOpen(false)} />}
      </section>

      <Sheet
        open={forgotOpen}
        onClose={() => setForgotOpen(false)}
        title="Забыли пароль?"
        label="Восстановление пароля"
        foot={<PrimaryBtn onClick={() => setForgotOpen(false)}>Понятно</PrimaryBtn>}
        data-qel-forgot-password-modal="true"
      >
        <div className={css.explanation}>
          {lostPassword.wide.map((paragraph) => (
            <p key={paragraph}>{paragraph}</p>
          ))}
        </div>
      </Sheet>
    </main>
  );
}

interface ServerPanelProps {
  form: SignInForm;
  state: SignInState;
  /**
   * Called after a successful save but not after a reset, so the panel stays open and shows the
   * address that was restored.
   */
  onDone: () => void;
}

/** Typing alone changes nothing here: the address counts once its button is pressed. */
function ServerPanel({ form, state, onDone }: ServerPanelProps) {
  const id = useId();

  // `saveServer` answers false instead of throwing when an address is refused, and by then the
  // reason is in `serverError`, so the panel stays open to show it. An address that is already in
  // effect answers true without a request, and the notice appears then too.
  const save = async () => {
    if (!(await form.saveServer())) return;
    onDone();
    showNotice('Адрес сервера сохранён', 'success');
  };
  // The form empties the field and saves that empty address, which stands for the default. On
  // success the field gets the address now in effect; on failure it stays empty with the error
  // below it.
  const reset = async () => {
    if (await form.resetServer()) showNotice('Адрес сервера сброшен по умолчанию', 'success');
  };

  return (
    <div className={css.server}>
      <FieldLabel
        htmlFor={id}
        action={
          <button type="button" data-qel-reset-server-url="true" onClick={() => void reset()}>
            Сбросить по умолчанию
          </button>
        }
      >
        Адрес сервера QEL
      </FieldLabel>
      <div className={css.serverLine}>
        <TextField
          id={id}
          type="url"
          placeholder="https://qel.example"
          invalid={state.serverError !== null}
          value={state.serverAddress}
          onChange={(serverAddress) => form.edit({ serverAddress })}
          onEnter={() => void save()}
        />
        <Button busy={state.serverBusy} onClick={() => void save()}>
          Сохранить
        </Button>
      </div>
      {state.serverError && <ErrorLine>{state.serverError}</ErrorLine>}
    </div>
  );
}
