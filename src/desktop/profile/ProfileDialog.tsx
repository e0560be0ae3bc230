/*
 * Puts a person's card into a window above the page and adds what the profiles share: closing,
 * copying the username, and viewing pictures at full size with a download. Extra content has three
 * places: children go inside the card, the other two slots stand next to it in the panel.
 */
import { X } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { saveFile } from '../../core/transfer/saveFile';
import { GlassButton } from '../../profile/card/GlassButton';
import { ProfileShowcaseCard } from '../../profile/card/ProfileShowcaseCard';
import { fileNameOf } from '../../profile/viewer/fileName';
import { useProfileViewer } from '../../profile/viewer/useProfileViewer';
import { classes } from '../../widgets/kit/classes';
import { copyTextToClipboard } from '../../widgets/kit/copyText';
import { useBriefFlag } from '../../widgets/kit/useBriefFlag';
import { useMediaQuery } from '../../widgets/kit/useMediaQuery';
import { useAction } from '../../widgets/notices/useAction';
import { Overlay } from '../../widgets/panels/Overlay';
import { Panel } from '../../widgets/panels/Panel';
import css from './ProfileDialog.module.css';

interface ProfileDialogProps extends ComponentProps<typeof ProfileShowcaseCard> {
  /** Stands to the right of the card. */
  beside?: ReactNode;
  /** Stays in place under the scrolling card. */
  below?: ReactNode;
  onClose: () => void;
}

/** The window around a person's card. Other properties go to the card. */
export function ProfileDialog({ beside, below, onClose, children, ...card }: ProfileDialogProps) {
  const isNarrow = useMediaQuery('(max-width: 639px)');
  const [isCopied, showCopied] = useBriefFlag();
  const { attempt } = useAction();
  // The viewer gets the card's props and gives back two things: handlers that are spread on the
  // card, and a lightbox that is drawn outside the panel but within the same overlay.
  const viewer = useProfileViewer(card, {
    nameOf: fileNameOf,
    onDownload: ({ url }) => void attempt(() => saveFile(url, fileNameOf(url)), 'Не удалось загрузить файл', url),
  });

  const copyUsername = async () => {
    if (await copyTextToClipboard(`@${card.user.username}`)) showCopied();
  };

  // The caller's props are spread last and override those set before them, the viewer's handlers
  // included. The card is tall unless editable is set, so leaving editable out has the same effect
  // on height as passing false.
  return (
    <Overlay layer="sheet" className={css.backdrop} onClose={onClose}>
      <Panel aria-label="Профиль пользователя" className={classes(css.dialog, Boolean(beside) && css.pair)}>
        <ProfileShowcaseCard
          scrolls
          compact={isNarrow}
          tall={!card.editable}
          copiedUsername={isCopied}
          onCopyUsername={copyUsername}
          topRightSlot={<GlassButton icon={X} title="Закрыть профиль" onClick={onClose} />}
          {...viewer.handlers}
          {...card}
        >
          {children && <div className={css.actions}>{children}</div>}
        </ProfileShowcaseCard>
        {beside}
        {below}
      </Panel>
      {viewer.lightbox}
    </Overlay>
  );
}
