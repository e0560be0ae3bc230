import { type FormEvent, useId, useState } from 'react';
import type { OwnUser } from '../../../protocol/records';
import { AvatarPicker } from '../../profile/AvatarPicker';
import { prepareOwnPicture } from '../../profile/ownPicture';
import { ProfileFields } from '../../profile/ProfileFields';
import { useProfileDraft } from '../../profile/useProfileDraft';
import { ConfirmDialog } from '../../widgets/kit/ConfirmDialog';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { Sheet } from '../../widgets/kit/Sheet';
import { showNotice } from '../../widgets/notices/notices';
import { useAction } from '../../widgets/notices/useAction';
import { useSession } from '../../widgets/session/SessionProvider';
import css from './ProfileCustomizerSheet.module.css';

/** A new picture is uploaded at once; name and status are saved by the button. */
export function ProfileCustomizerSheet({ user, onClose }: { user: OwnUser; onClose: () => void }) {
  const session = useSession();
  const id = useId();
  const form = useProfileDraft(user, 'Ошибка сохранения оформления');
  const upload = useAction();
  const [asksToDiscard, setAsksToDiscard] = useState(false);

  const requestCloseCustomizer = () => {
    if (form.saving) return;
    if (form.hasUnsavedCustomization) setAsksToDiscard(true);
    else onClose();
  };
  const save = async (event: FormEvent) => {
    event.preventDefault();
    if (!(await form.saveProfileCustomization())) return;
    showNotice('Оформление профиля сохранено', 'success');
    onClose();
  };
  const uploadAvatar = (file: File) =>
    upload.attempt(async () => {
      const { avatar, isGif } = await prepareOwnPicture(file);
      await session.uploadAvatar(avatar);
      showNotice(isGif ? 'GIF-аватар обновлён' : 'Аватар обновлён', 'success');
    }, 'Ошибка обновления аватара');

  return (
    <Sheet
      open
      onClose={requestCloseCustomizer}
      title="Кастомизация профиля"
      foot={
        <PrimaryBtn type="submit" form={id} size="large" busy={form.saving}>
          {form.saving ? 'Сохранение…' : 'Сохранить'}
        </PrimaryBtn>
      }
    >
      <AvatarPicker user={user} uploading={upload.busy} onPick={uploadAvatar} />
      <form id={id} className={css.fields} onSubmit={save} noValidate>
        {form.error && <ErrorLine>{form.error}</ErrorLine>}
        <ProfileFields draft={form.draft} onChange={form.setDraft} />
      </form>
      <ConfirmDialog
        open={asksToDiscard}
        danger
        title="Отменить изменения?"
        description="Несохранённые изменения оформления профиля будут потеряны."
        confirmLabel="Сбросить и закрыть"
        cancelLabel="Продолжить"
        onConfirm={onClose}
        onCancel={() => setAsksToDiscard(false)}
      />
    </Sheet>
  );
}
