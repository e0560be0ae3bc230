/*
 * Puts together the account tab of the settings: the password setting, an expandable explanation
 * for a forgotten password, and the update settings. The explanation is plain text with the user's
 * name filled in; opening it sends no request and changes nothing but a local flag.
 */
import { ChevronDown, LifeBuoy } from 'lucide-react';
import { useState } from 'react';
import { useSessionState } from '../../widgets/session/SessionProvider';
import css from './AccountTab.module.css';
import { PasswordSetting } from './PasswordSetting';
import { SettingsGroup, SettingsRowButton } from './SettingsRow';
import { UpdateSettings } from './UpdateSettings';

/**
 * The callback is only passed on to UpdateSettings; the tab itself doesn't use it.
 */
export function AccountTab({ onOpenDevActivation }: { onOpenDevActivation: () => void }) {
  return (
    <>
      <SettingsGroup heading="Безопасность аккаунта">
        <PasswordSetting />
        <ForgotPassword />
      </SettingsGroup>
      <UpdateSettings onOpenDevActivation={onOpenDevActivation} />
    </>
  );
}

/**
 * The row works as a disclosure: `aria-expanded` and the card follow the same flag, so what
 * assistive technology announces matches what is shown.
 */
function ForgotPassword() {
  // Selects the name alone, so other changes to the user don't render this part again.
  const username = useSessionState(({ user }) => user?.username);
  // Starts closed and is lost on unmount, so the explanation is folded again when the tab is next
  // mounted.
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <SettingsRowButton
        icon={LifeBuoy}
        title="Забыли пароль?"
        arrow={ChevronDown}
        aria-expanded={isOpen}
        data-qel-forgot-password-toggle="true"
        onClick={() => setOpen(!isOpen)}
      />
      {isOpen && (
        <div className={css.recovery} data-qel-forgot-password-card="true">
          <p>
            В QEL используется сквозное шифрование (E2EE) с нулевым знанием: сервер не хранит ваш пароль и не может
            восстановить его по почте или SMS.
          </p>
          <p>
            Если пароль утерян, обратитесь к администратору (Разработчику) сервера — он сможет задать новый пароль для{' '}
            <b>@{username}</b> без старого пароля.
          </p>
          <small>
            После сброса пароля администратором ключи групповых чатов автоматически восстановятся при входе от других
            участников онлайн, но прежняя история личных сообщений (ЛС) станет недоступна для чтения из-за смены личного
            ключа.
          </small>
        </div>
      )}
    </>
  );
}
