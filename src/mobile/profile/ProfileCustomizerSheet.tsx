import type { OwnUser } from '../../../protocol/records';
import type { ProfileEditing } from '../../profile/editor/useProfileEditor';
import { ConfirmDialog } from '../../widgets/panels/ConfirmDialog';
import { Sheet } from '../../widgets/panels/Sheet';
import { ProfileCard } from './ProfileCard';
import css from './ProfileCustomizerSheet.module.css';

/** The card stays in sight above the customiser, and shows every choice at once. */
export function ProfileCustomizerSheet({ user, editing }: { user: OwnUser; editing: ProfileEditing }) {
  const { editor, mode, Customizer, cardProps, customizerProps } = editing;
  if (!Customizer) return null;

  const requestCloseCustomizer = () => editor.requestClose(editor.discardCustomizerDrafts);

  return (
    <Sheet open title="Кастомизация профиля" className={css.sheet} onClose={requestCloseCustomizer}>
      <ProfileCard user={user} isOwnProfile scrolls cardClassName={css.preview} {...cardProps} />
      <Customizer
        {...customizerProps}
        compact
        className={css.customizer}
        onSave={editor.saveProfileCustomization}
        onCancel={requestCloseCustomizer}
      />
      <ConfirmDialog
        open={mode === 'confirming'}
        danger
        title="Отменить изменения?"
        description="Несохранённые изменения оформления профиля будут потеряны."
        confirmLabel="Сбросить и закрыть"
        cancelLabel="Продолжить"
        onConfirm={editor.discardCustomizerDrafts}
        onCancel={editor.keepEditing}
      />
    </Sheet>
  );
}
