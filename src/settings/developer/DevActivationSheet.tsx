/*
 * Sends the typed code to the server and closes the sheet once the role is granted. The code and
 * its error live in the DevActivation form that the caller passes in, so both can outlast the
 * sheet, while the layout picks the wording and small differences in behaviour. Submitting clears
 * the old error, then attempt runs the request and reports a failure through setError. Closing the
 * sheet doesn't stop a request: its answer still empties the code and may show the notice, but no
 * longer calls onClose.
 */
import { Shield } from 'lucide-react';
import { useId, useRef } from 'react';
import type { FailureTexts } from '../../core/failure';
import type { Layout } from '../../core/layoutChoice';
import { haptic } from '../../core/native/haptic';
import { Button } from '../../widgets/kit/Button';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { showNotice } from '../../widgets/notices/notices';
import { useAction } from '../../widgets/notices/useAction';
import { Sheet } from '../../widgets/panels/Sheet';
import { useForLayout, useSession } from '../../widgets/session/SessionProvider';
import { PasswordField } from '../account/PasswordField';
import { SettingsForm } from '../account/SettingsForm';
import { administrationOf } from './administration';
import type { DevActivation } from './useDevActivation';

interface DevActivationWording {
  title: string;
  about: string;
  placeholder: string;
  cancel?: string;
  submit: string;
  /** Otherwise the server says what it thinks of an empty one. */
  needsCode: boolean;
  /** Missing where the tools for developers show at once. */
  activated?: string;
  /**
   * Either one text for any failure, or separate ones for a refusal and an unreachable server.
   */
  failed: FailureTexts;
}

const WORDING: Record<Layout, DevActivationWording> = {
  compact: {
    title: 'Режим Разработчика (DEV)',
    about:
      'Режим Разработчика даёт права на управление каналами и пользователями: создание и удаление текстовых и голосовых каналов, переименование групп и администрирование аккаунтов.',
    placeholder: 'Секретный код',
    submit: 'Активировать',
    needsCode: false,
    activated: 'Режим Разработчика активирован!',
    failed: 'Неверный код',
  },
  wide: {
    title: 'Панель Разработчика QEL',
    about: 'Введите код авторизации для включения режима Разработчика.',
    placeholder: 'Введите секретный код...',
    cancel: 'Отмена',
    submit: 'Войти',
    needsCode: true,
    failed: { refused: 'Неверный код Разработчика', unreachable: 'Ошибка сервера' },
  },
};

/** Asks for the code that gives the developer role. */
export function DevActivationSheet({ form, onClose }: { form: DevActivation; onClose: () => void }) {
  // Ties the submit button in the foot to the form, which is in another part of the sheet.
  const id = useId();
  const administration = administrationOf(useSession());
  const wording = useForLayout(WORDING);
  const { code, setCode, setError } = form;
  const { busy, attempt } = useAction(setError);
  // Not the answer of `attempt`: with the new role, other contents may take the place of this sheet.
  const isClosed = useRef(false);
  // The sheet's own closing and the cancel button both come through here, so that a late answer
  // finds the mark.
  const close = () => {
    isClosed.current = true;
    onClose();
  };

  const activateDeveloper = () => {
    haptic();
    setError('');
    void attempt(async () => {
      // Throws on failure, so none of the steps below run and the code stays for correction.
      await administration.activateDev(code);
      // Empties the field only if it still holds what was sent: with "abc" sent and "abcd" typed
      // since, "abcd" stays.
      setCode((latest) => (latest === code ? '' : latest));
      if (wording.activated) showNotice(wording.activated, 'success');
      // The caller may show another sheet by now, and a second onClose could close that one.
      if (!isClosed.current) onClose();
    }, wording.failed);
  };

  return (
    <Sheet
      open
      icon={Shield}
      title={wording.title}
      onClose={close}
      foot={
        <>
          {wording.cancel && <Button onClick={close}>{wording.cancel}</Button>}
          <PrimaryBtn type="submit" form={id} busy={busy} disabled={wording.needsCode && form.code === ''}>
            {wording.submit}
          </PrimaryBtn>
        </>
      }
    >
      <SettingsForm id={id} about={wording.about} error={form.error} onSubmit={activateDeveloper}>
        <PasswordField
          autoFocus
          name="dev-code"
          placeholder={wording.placeholder}
          autoComplete="off"
          value={code}
          onChange={setCode}
        />
      </SettingsForm>
    </Sheet>
  );
}
