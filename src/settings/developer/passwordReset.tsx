/*
 * Splits the password reset into a hook with the state and the submit step, and a component with
 * the fields, so that the caller supplies what surrounds them. The caller also gives the failure
 * texts and learns whether the password was set.
 */
import type { User } from '../../../protocol/records';
import type { FailureTexts } from '../../core/failure';
import { showNotice } from '../../widgets/notices/notices';
import { useAction } from '../../widgets/notices/useAction';
import { useSession } from '../../widgets/session/SessionProvider';
import { NewPasswordFields, useNewPassword } from '../account/newPassword';
import { administrationOf } from './administration';

export const PASSWORD_RESET_WARNING =
  'Старый пароль не нужен и не будет показан — сервер его не знает. Все сеансы пользователя будут завершены. Ключи групповых чатов ему автоматически передадут другие участники, но прежняя история личных сообщений станет недоступна для чтения.';

/** The form in which a developer sets a new password for somebody who lost the old one. */
export function useDevPasswordReset(account: User, failure: FailureTexts) {
  const administration = administrationOf(useSession());
  const newPassword = useNewPassword();
  const { busy, error, attempt } = useAction('inline');

  /** Resolves to whether the password was set. */
  const submitDevPasswordReset = async () => {
    // Since readValid runs inside the action, its error is handled by attempt too, and nothing is
    // sent.
    const isSet = await attempt(
      () => administration.devResetUserPassword(account.id, newPassword.readValid()),
      failure,
    );
    if (isSet) showNotice(`Пароль @${account.username} изменён. Все его сеансы завершены.`, 'success');
    return isSet;
  };
  return { newPassword, busy, error, submitDevPasswordReset };
}

/**
 * Takes the whole result of the hook, so the fields edit the same newPassword that submitting
 * reads.
 */
export function DevPasswordFields({ form }: { form: ReturnType<typeof useDevPasswordReset> }) {
  return <NewPasswordFields autoFocus name="dev-new-password" value={form.newPassword} />;
}
