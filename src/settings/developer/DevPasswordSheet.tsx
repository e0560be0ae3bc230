/*
 * Lets a developer replace the password of another account, with no need of the old one. The typed
 * password lives in useNewPassword; submitting reads it, sends it through devResetUserPassword and
 * shows a notice, all within one attempt that keeps failures inline, and then closes the sheet.
 * While that runs, busy blocks the keys in both layouts, and the policy of the layout decides
 * whether the buttons may still close the sheet.
 */
import { KeyRound } from 'lucide-react';
import { useId } from 'react';
import type { User } from '../../../protocol/records';
import type { Layout } from '../../core/layoutChoice';
import { Button } from '../../widgets/kit/Button';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { showNotice } from '../../widgets/notices/notices';
import { useAction } from '../../widgets/notices/useAction';
import { useDismissal } from '../../widgets/overlays/useDismissal';
import { Sheet } from '../../widgets/panels/Sheet';
import { useForLayout, useSession } from '../../widgets/session/SessionProvider';
import { NewPasswordFields, useNewPassword } from '../account/newPassword';
import { SettingsForm } from '../account/SettingsForm';
import { administrationOf } from './administration';
import css from './DevPasswordSheet.module.css';

interface DevPasswordPolicy {
  title: string;
  cancel?: string;
  /** For an error without a sentence of its own. */
  failure: string;
  /** By its buttons. A stray key or tap never does. */
  closesWhileSaving: boolean;
}

/**
 * The compact sheet has no cancel button and is locked while saving. In the wide one both buttons
 * keep working, but closing doesn't call the request back.
 */
const POLICIES: Record<Layout, DevPasswordPolicy> = {
  compact: {
    title: 'Новый пароль',
    failure: 'Ошибка смены пароля пользователя',
    closesWhileSaving: false,
  },
  wide: {
    title: 'Новый пароль для',
    cancel: 'Отмена',
    failure: 'Ошибка соединения с сервером',
    closesWhileSaving: true,
  },
};

/** In which a developer sets a new password for somebody who lost the old one. */
export function DevPasswordSheet({ account, onClose }: { account: User; onClose: () => void }) {
  const id = useId();
  const administration = administrationOf(useSession());
  const policy = useForLayout(POLICIES);
  const newPassword = useNewPassword();
  const { busy, error, attempt } = useAction('inline');
  // While busy, takes Escape and the step back for itself and does nothing with them. The empty
  // handler is the purpose: in the wide layout the sheet isn't locked, and they could close it.
  useDismissal(busy, () => undefined);

  const submitDevPasswordReset = async () => {
    const isSet = await attempt(async () => {
      // The password is read inside attempt, so an error from readValid is handled like one from
      // the server, and no request is sent.
      await administration.devResetUserPassword(account.id, newPassword.readValid());
      // Shown from inside the action, so it appears even if the sheet was closed during saving.
      showNotice(`Пароль @${account.username} изменён. Все его сеансы завершены.`, 'success');
    }, policy.failure);
    // After a failure the sheet stays, with the error in it.
    if (isSet) onClose();
  };

  return (
    <Sheet
      open
      icon={KeyRound}
      title={`${policy.title} @${account.username}`}
      className={css.sheet}
      busy={busy}
      locked={busy && !policy.closesWhileSaving}
      onClose={onClose}
      foot={
        <>
          {policy.cancel && <Button onClick={onClose}>{policy.cancel}</Button>}
          <PrimaryBtn type="submit" form={id} busy={busy}>
            {busy ? 'Сохранение…' : 'Сменить пароль'}
          </PrimaryBtn>
        </>
      }
    >
      <SettingsForm
        id={id}
        about="Старый пароль не нужен и не будет показан — сервер его не знает. Все сеансы пользователя будут завершены. Ключи групповых чатов ему автоматически передадут другие участники, но прежняя история личных сообщений станет недоступна для чтения."
        error={error}
        onSubmit={submitDevPasswordReset}
        data-qel-dev-password-modal="true"
      >
        <NewPasswordFields autoFocus name="dev-new-password" value={newPassword} />
      </SettingsForm>
    </Sheet>
  );
}
