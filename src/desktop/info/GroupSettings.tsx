/*
 * Shows the settings of a group: the rename form, the avatar button, the caller's bots and
 * members, and deletion. Only renaming is carried out here; the avatar and the deletion are passed
 * to the caller. The typed name is the caller's too, and `useDrawerAction` runs the request, gives
 * the busy state and is handed the drawer's error.
 */
import { Camera, Check, Pencil, Trash2 } from 'lucide-react';
import { type FormEvent, type ReactNode, useId } from 'react';
import type { RoomActions } from '../../chat/actions/roomActions';
import { TextField } from '../../widgets/fields/TextField';
import { Button } from '../../widgets/kit/Button';
import { useBriefFlag } from '../../widgets/kit/useBriefFlag';
import { showNotice } from '../../widgets/notices/notices';
import css from './sections.module.css';
import { type DrawerError, useDrawerAction } from './useDrawerError';

/**
 * `refused` and `unreachable` are the two texts that `attempt` receives for a rename that fails.
 */
const RENAME_FAILED = {
  refused: 'Не удалось переименовать группу',
  unreachable: 'Ошибка соединения при переименовании группы',
};

interface GroupSettingsProps {
  /** The text of the name field. */
  name: string;
  /**
   * Only exposed as a data attribute on the field; the field's text comes from `name`.
   */
  storedName: string;
  roomActions: RoomActions;
  error: DrawerError;
  onTypeName: (name: string) => void;
  /** The field follows the room's name again, unless something else was typed since. */
  onRenamed: (name: string) => void;
  onChangeAvatar: () => void;
  onDelete: () => void;
  /** The bots and the members. */
  children: ReactNode;
}

export function GroupSettings(props: GroupSettingsProps) {
  const { name, storedName, roomActions, error, onTypeName, onRenamed, onChangeAvatar, onDelete, children } = props;
  const titleId = useId();
  const { busy, attempt } = useDrawerAction(error);
  const [isSaved, showSaved] = useBriefFlag();

  const submitRoomRename = async (event: FormEvent) => {
    event.preventDefault();
    // A name of spaces alone trims to '' and stops here, before any request. Trimming is only for
    // this check: ' Дача ' is sent with its spaces.
    if (!name.trim()) return;
    // The callback and the notice sit inside the attempted work, not after it, so they happen even
    // if the settings were closed during the request. If the rename rejects, both are skipped.
    const isStillHere = await attempt(async () => {
      await roomActions.submitRoomRename(name);
      // Passes the name that was submitted, so the caller can compare it with what the field holds
      // by now.
      onRenamed(name);
      showNotice('Название группы обновлено', 'success');
    }, RENAME_FAILED);
    // The tick on the button makes sense only while the form is on screen, so it depends on the
    // result of `attempt`, unlike the notice.
    if (isStillHere) showSaved();
  };

  return (
    <>
      <form className={css.section} aria-labelledby={titleId} onSubmit={submitRoomRename}>
        <h3 id={titleId}>Переименовать группу</h3>
        <div className={css.rename}>
          <TextField
            aria-label="Название группы"
            placeholder="Название группы"
            dir="auto"
            readOnly={busy}
            value={name}
            data-qel-stored={storedName}
            onChange={onTypeName}
          />
          <Button type="submit" icon={isSaved ? Check : Pencil} busy={busy}>
            {isSaved ? 'Сохранено' : 'Сохранить'}
          </Button>
        </div>
      </form>
      <section className={css.section}>
        <h3>Аватарка группы</h3>
        <Button icon={Camera} onClick={onChangeAvatar}>
          Загрузить новую аватарку группы
        </Button>
      </section>
      {children}
      <div className={css.section}>
        <Button look="danger" icon={Trash2} onClick={onDelete}>
          Удалить группу навсегда
        </Button>
      </div>
    </>
  );
}
