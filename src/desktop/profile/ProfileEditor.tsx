/*
 * Keeps two independent paths in one form. Text edits go into a draft and wait for onSave, while a
 * picked picture is prepared and handed to the session straight away. Each path has its own busy
 * flag and error line, and nothing here takes back an uploaded picture on cancelling.
 */
import { type FormEvent, useEffect, useRef } from 'react';
import type { OwnUser } from '../../../protocol/records';
import { AvatarPicker } from '../../profile/AvatarPicker';
import { prepareOwnPicture } from '../../profile/ownPicture';
import { ProfileFields } from '../../profile/ProfileFields';
import type { useProfileDraft } from '../../profile/useProfileDraft';
import { Button } from '../../widgets/kit/Button';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { useAction } from '../../widgets/notices/useAction';
import { useSession } from '../../widgets/session/SessionProvider';
import css from './ProfileDialog.module.css';

interface ProfileEditorProps {
  user: OwnUser;
  /**
   * The draft lives with the caller, so unmounting this form does not by itself lose it.
   */
  form: ReturnType<typeof useProfileDraft>;
  onSave: () => void;
  onCancel: () => void;
}

/** A new picture is uploaded at once; name and status are saved by the button. */
export function ProfileEditor({ user, form, onSave, onCancel }: ProfileEditorProps) {
  const session = useSession();
  const upload = useAction('inline');
  const element = useRef<HTMLFormElement>(null);
  // The empty dependency list makes this run on mounting only; on later renders it would pull the
  // focus back to the first text field while the user is in another.
  useEffect(() => element.current?.querySelector<HTMLElement>('input[type=text]')?.focus(), []);

  // The picture is prepared inside the attempt as well, so a failure there is handled like a
  // failed upload.
  const uploadAvatar = (file: File) =>
    upload.attempt(
      async () => session.uploadAvatar((await prepareOwnPicture(file)).avatar),
      'Не удалось обновить аватарку',
    );
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault();
    onSave();
  };

  return (
    <form ref={element} className={css.form} onSubmit={submit} noValidate>
      <AvatarPicker user={user} showsPicture={false} uploading={upload.busy} onPick={uploadAvatar} />
      {upload.error && <ErrorLine>{upload.error}</ErrorLine>}
      <ProfileFields draft={form.draft} onChange={form.setDraft} />
      {form.error && <ErrorLine>{form.error}</ErrorLine>}
      <div className={css.buttons}>
        <Button disabled={form.saving} onClick={onCancel}>
          Отмена
        </Button>
        <Button type="submit" look="primary" busy={form.saving}>
          {form.saving ? 'Сохранение...' : 'Сохранить'}
        </Button>
      </div>
    </form>
  );
}
