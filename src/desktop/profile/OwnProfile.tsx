/*
 * Shows the user's own card in one dialog that switches between viewing and editing.
 * useProfileEditor supplies the mode, the actions and the Customizer, and the presence of that
 * component decides which set of props the dialog gets. Closing goes through requestClose, and in
 * the confirming mode a prompt offers to save, discard or go on editing. The current tab is kept
 * here because the layout of the card depends on it.
 */
import { Sparkles } from 'lucide-react';
import { useLayoutEffect, useRef, useState } from 'react';
import type { OwnUser } from '../../../protocol/records';
import type { CustomizerHandle, CustomizerTab } from '../../profile/customiser/customiserProps';
import { useProfileEditor } from '../../profile/editor/useProfileEditor';
import { Button } from '../../widgets/kit/Button';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { useBriefFlag } from '../../widgets/kit/useBriefFlag';
import { useMediaQuery } from '../../widgets/kit/useMediaQuery';
import { useFocusAfter } from '../../widgets/panels/useFocusAfter';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { ProfileDialog } from './ProfileDialog';
import css from './ProfileDialog.module.css';
import { UnsavedPrompt } from './UnsavedPrompt';

/** One's own card, and in edit mode the customiser: beside the card where both fit, else inside it. */
export function OwnProfile({ user, onClose }: { user: OwnUser; onClose: () => void }) {
  const editing = useProfileEditor(user);
  const { editor, error, retry, Customizer } = editing;
  // Comes from this session's connection and replaces any online value in the user record.
  const online = useSessionState(({ connected }) => connected);
  const bothFit = useMediaQuery('(min-width: 1120px)');
  const [tab, setTab] = useState<CustomizerTab>('status');
  // Stays null until the customiser is mounted, hence the optional calls through it.
  const panel = useRef<CustomizerHandle>(null);
  const [isSaved, showSaved] = useBriefFlag();
  // The button with this ref exists only in view mode: it is unmounted while the customiser is
  // open and returns when that closes.
  const customizeButton = useFocusAfter<HTMLButtonElement>(Customizer !== null);

  // Inside the card the gallery appears above the customiser, and would push it out of sight.
  const isUnderGallery = !bothFit && tab === 'gallery';
  // A layout effect runs before the browser paints, so the tabs are not first seen out of place.
  useLayoutEffect(() => {
    if (isUnderGallery) panel.current?.revealTabs();
  }, [isUnderGallery]);

  const openProfileCustomizer = () => {
    // The customiser starts from this tab, and the one left from the last time could be the
    // gallery.
    setTab('status');
    editor.openProfileCustomizer();
  };
  const save = async () => {
    // The message of success depends on the result of the save, not merely on its having ended.
    if (await editor.saveProfileCustomization()) showSaved();
  };
  // Drops the drafts first, then calls onClose directly, without another requestClose.
  const discardAndClose = () => {
    editor.discardCustomizerDrafts();
    onClose();
  };

  const customizer = Customizer && (
    <Customizer
      {...editing.customizerProps}
      handle={panel}
      initialTab={tab}
      onTabChange={setTab}
      onSave={save}
      onCancel={editor.discardCustomizerDrafts}
    />
  );
  // In a window 1200px wide the customiser stands beside the card and the gallery is always shown.
  // At 900px it becomes the card's child, and the gallery is shown only while its tab is chosen.
  const editMode = {
    ...editing.cardProps,
    showGallery: bothFit || tab === 'gallery',
    onQuickEditStatus: () => panel.current?.switchTab('status'),
    ...(bothFit ? { beside: customizer } : { children: customizer }),
  };
  const viewMode = {
    editable: false,
    // Inside the card a long gallery would push the outcome out of sight.
    below: (
      <div className={css.below}>
        {isSaved && (
          <p role="status" className={css.saved}>
            ✅ Профиль успешно обновлён!
          </p>
        )}
        {error && <ErrorLine onRetry={retry}>{error}</ErrorLine>}
        <Button
          ref={customizeButton}
          icon={Sparkles}
          data-qel-open-profile-customizer="true"
          onClick={openProfileCustomizer}
        >
          Кастомизация профиля
        </Button>
      </div>
    ),
  };

  return (
    <>
      <ProfileDialog
        user={{ ...user, online }}
        isOwnProfile
        onClose={() => editor.requestClose(onClose)}
        {...(customizer ? editMode : viewMode)}
      />
      {editing.pickers}
      {editing.mode === 'confirming' && (
        <UnsavedPrompt
          saving={editing.saving}
          onSave={() => editor.saveAndClose(onClose)}
          onDiscard={discardAndClose}
          onCancel={editor.keepEditing}
        />
      )}
    </>
  );
}
