import { X } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { KnownUser } from '../../people/completeUser';
import { ProfileShowcaseCard } from '../../profile/ProfileShowcaseCard';
import { copyTextToClipboard } from '../../widgets/kit/copyText';
import { IconButton } from '../../widgets/kit/IconButton';
import { Overlay } from '../../widgets/kit/Overlay';
import { Panel } from '../../widgets/kit/Panel';
import { useBriefFlag } from '../../widgets/kit/useBriefFlag';
import { useEscapeHandler } from '../../widgets/overlays/useEscapeHandler';
import { AvatarViewer } from './AvatarViewer';
import css from './ProfileDialog.module.css';

interface ProfileDialogProps {
  user: KnownUser;
  onClose: () => void;
  /** The card's actions. */
  children: ReactNode;
}

/** The window around a person's card. */
export function ProfileDialog({ user, onClose, children }: ProfileDialogProps) {
  const [isCopied, showCopied] = useBriefFlag();
  const [isViewing, setViewing] = useState(false);
  const picture = user.avatarOriginalUrl || user.avatarUrl;
  useEscapeHandler(true, onClose);

  const copyUsername = async () => {
    if (await copyTextToClipboard(`@${user.username}`)) showCopied();
  };

  return (
    <Overlay layer="sheet" className={css.backdrop} onDismiss={onClose}>
      <Panel aria-label="Профиль пользователя" className={css.dialog}>
        <IconButton look="raised" icon={X} label="Закрыть профиль" className={css.close} onClick={onClose} />
        <ProfileShowcaseCard
          user={user}
          copiedUsername={isCopied}
          onCopyUsername={copyUsername}
          onAvatarClick={() => setViewing(true)}
        >
          <div className={css.actions}>{children}</div>
        </ProfileShowcaseCard>
      </Panel>
      {isViewing && picture && <AvatarViewer url={picture} onClose={() => setViewing(false)} />}
    </Overlay>
  );
}
