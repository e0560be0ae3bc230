/*
 * Puts the person's card and the customiser form into one sheet, so that draft choices show on the
 * card while they are made. The editor owns the drafts and the mode; this component passes its
 * functions on and scrolls the card to the part being changed. Closing the sheet and pressing
 * cancel take the same route, and the confirmation dialog shows while the mode is 'confirming'.
 */
import { useRef } from 'react';
import type { OwnUser } from '../../../protocol/records';
import type { CustomizerTab } from '../../profile/customiser/customiserProps';
import type { ProfileEditing } from '../../profile/editor/useProfileEditor';
import { ConfirmDialog } from '../../widgets/panels/ConfirmDialog';
import { Sheet } from '../../widgets/panels/Sheet';
import { ProfileCard } from './ProfileCard';
import css from './ProfileCustomizerSheet.module.css';

/** Above the photos, in px. */
const MARGIN = 12;

/** The card stays in sight above the customiser, and shows every choice at once. */
export function ProfileCustomizerSheet({ user, editing }: { user: OwnUser; editing: ProfileEditing }) {
  const { editor, mode, Customizer, cardProps, customizerProps } = editing;
  const card = useRef<HTMLDivElement>(null);
  // The sheet exists only while there is a customiser to show. This return has to stay below
  // `useRef`, since hooks must run on every render.
  if (!Customizer) return null;

  // Discarding is handed over as a callback and not called here, so the editor decides when the
  // drafts go.
  const requestCloseCustomizer = () => editor.requestClose(editor.discardCustomizerDrafts);

  /** The photos lie below the visible part of the card. `scrollIntoView` would also move the form. */
  const showChangedPart = (tab: CustomizerTab) => {
    const gallery = tab === 'gallery' && card.current?.querySelector('[data-qel-profile-gallery]');
    // Covers every tab but the gallery, and also a card that has no gallery: the card goes back to
    // its top.
    if (!gallery) return card.current?.scrollTo(0, 0);
    // Both positions are relative to the window, so their difference holds however far the card is
    // already scrolled. With the gallery at 500 and the card at 100 the distance is 400, and
    // scrolling by 388 leaves 12 px above the photos.
    const distance = gallery.getBoundingClientRect().top - (card.current?.getBoundingClientRect().top ?? 0);
    card.current?.scrollBy(0, distance - MARGIN);
  };

  return (
    <Sheet open title="Кастомизация профиля" className={css.sheet} onClose={requestCloseCustomizer}>
      <ProfileCard user={user} isOwnProfile scrolls scroller={card} cardClassName={css.preview} {...cardProps} />
      <Customizer
        {...customizerProps}
        compact
        className={css.customizer}
        onTabChange={showChangedPart}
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
