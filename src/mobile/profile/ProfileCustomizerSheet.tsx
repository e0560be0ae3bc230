import { AtSign, Camera } from 'lucide-react';
import { type ChangeEvent, type FormEvent, useId, useRef, useState } from 'react';
import type { OwnUser } from '../../../protocol/records';
import { describeError } from '../../core/failure';
import { prepareOwnPicture } from '../../profile/ownPicture';
import { checkDraft, draftOf, findChanges, MAX_STATUS_LENGTH, type ProfileDraft } from '../../profile/profileDraft';
import { Avatar } from '../../widgets/avatar/Avatar';
import { Button } from '../../widgets/kit/Button';
import { ConfirmDialog } from '../../widgets/kit/ConfirmDialog';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { FieldLabel } from '../../widgets/kit/FieldLabel';
import { Icon } from '../../widgets/kit/Icon';
import { PrimaryBtn } from '../../widgets/kit/PrimaryBtn';
import { Sheet } from '../../widgets/kit/Sheet';
import { TextField } from '../../widgets/kit/TextField';
import { showNotice } from '../../widgets/notices/notices';
import { useSession } from '../../widgets/session/SessionProvider';
import { useFrame } from '../frame';
import css from './ProfileCustomizerSheet.module.css';

/** One's own picture, which is stored at once, and name and status, which wait for the button. */
export function ProfileCustomizerSheet({ user, onClose }: { user: OwnUser; onClose: () => void }) {
  const session = useSession();
  const id = useId();
  const [draft, setDraft] = useState(() => draftOf(user));
  const [error, setError] = useState<string | null>(null);
  const [isSaving, setSaving] = useState(false);
  const [asksToDiscard, setAsksToDiscard] = useState(false);
  const edit = (field: keyof ProfileDraft) => (text: string) => setDraft({ ...draft, [field]: text });

  const close = () => {
    if (isSaving) return;
    if (Object.keys(findChanges(draft, user)).length > 0) setAsksToDiscard(true);
    else onClose();
  };
  const save = async (event: FormEvent) => {
    event.preventDefault();
    if (isSaving) return;
    const mistake = checkDraft(draft);
    setError(mistake);
    if (mistake) return;
    const changes = findChanges(draft, user);
    setSaving(true);
    try {
      if (Object.keys(changes).length > 0) await session.updateProfile(changes);
      showNotice('Оформление профиля сохранено');
      onClose();
    } catch (failure) {
      setError(describeError(failure, 'Ошибка сохранения оформления'));
    }
    setSaving(false);
  };

  return (
    <Sheet
      open
      onClose={close}
      title="Кастомизация профиля"
      foot={
        <PrimaryBtn type="submit" form={id} size="large" busy={isSaving}>
          {isSaving ? 'Сохранение…' : 'Сохранить'}
        </PrimaryBtn>
      }
    >
      <PictureChoice user={user} />
      <form id={id} className={css.fields} onSubmit={save} noValidate>
        {error && <ErrorLine>{error}</ErrorLine>}
        <div>
          <FieldLabel htmlFor={`${id}-name`}>Имя (ник)</FieldLabel>
          <TextField
            id={`${id}-name`}
            placeholder="Ваше имя (ник)"
            autoComplete="nickname"
            value={draft.displayName}
            onChange={edit('displayName')}
            data-qel-customizer-displayname="true"
          />
        </div>
        <div>
          <FieldLabel htmlFor={`${id}-username`}>Уникальный @username</FieldLabel>
          <TextField
            id={`${id}-username`}
            placeholder="username"
            autoComplete="off"
            spellCheck={false}
            prefix={<Icon of={AtSign} size={20} />}
            value={draft.username}
            onChange={edit('username')}
            data-qel-customizer-username="true"
          />
        </div>
        <div>
          <FieldLabel
            htmlFor={`${id}-status`}
            action={<span>{`${draft.statusText.length}/${MAX_STATUS_LENGTH}`}</span>}
          >
            Текст статуса
          </FieldLabel>
          <TextField
            id={`${id}-status`}
            placeholder="Например: сейчас в пути..."
            autoCapitalize="sentences"
            maxLength={MAX_STATUS_LENGTH}
            value={draft.statusText}
            onChange={edit('statusText')}
          />
        </div>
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

function PictureChoice({ user }: { user: OwnUser }) {
  const session = useSession();
  const { attempt } = useFrame();
  const picker = useRef<HTMLInputElement>(null);
  const [isBusy, setBusy] = useState(false);

  const pick = async ({ currentTarget }: ChangeEvent<HTMLInputElement>) => {
    const file = currentTarget.files?.[0];
    currentTarget.value = ''; // so that the same file can be picked again
    if (!file) return;
    setBusy(true);
    await attempt(async () => {
      const { face, isGif } = await prepareOwnPicture(file);
      await session.uploadAvatar(face);
      showNotice(isGif ? 'GIF-аватар обновлён' : 'Аватар обновлён');
    }, 'Ошибка обновления аватара');
    setBusy(false);
  };

  return (
    <div className={css.picture}>
      <Avatar url={user.avatarUrl} name={user.displayName} frameId={user.profileStyle.frameId} size={96} />
      <Button icon={Camera} busy={isBusy} onClick={() => picker.current?.click()}>
        {isBusy ? 'Загрузка...' : 'Сменить фото'}
      </Button>
      <input ref={picker} type="file" accept="image/*,.gif" hidden aria-label="Фото профиля" onChange={pick} />
    </div>
  );
}
