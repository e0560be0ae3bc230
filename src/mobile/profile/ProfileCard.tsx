import { type ReactNode, useState } from 'react';
import { haptic } from '../../core/native/haptic';
import { saveFile } from '../../core/native/saveFile';
import type { KnownUser } from '../../people/completeUser';
import { ProfileShowcaseCard } from '../../profile/ProfileShowcaseCard';
import { copyText } from '../../widgets/kit/copyText';
import { MediaLightbox } from '../../widgets/lightbox/MediaLightbox';
import { showNotice } from '../../widgets/notices/notices';
import { useAction } from '../../widgets/notices/useAction';
import { useSession } from '../../widgets/session/SessionProvider';

const EXTENSIONS = ['png', 'jpg', 'jpeg', 'gif', 'webp', 'mp4', 'webm'];

interface ProfileCardProps {
  user: KnownUser;
  isOwnProfile?: boolean;
  children?: ReactNode;
}

/** The shared card with what a tap does on a phone: copy the username, view and save the picture. */
export function ProfileCard({ user, isOwnProfile, children }: ProfileCardProps) {
  const { resolveUrl } = useSession().surroundings.server;
  const { attempt } = useAction();
  const [isViewing, setViewing] = useState(false);
  const { username, avatarUrl = '', avatarOriginalUrl } = user;
  const picture = resolveUrl(avatarOriginalUrl || avatarUrl);

  const copyUsername = async () => {
    haptic();
    const isCopied = await copyText(`@${username}`);
    if (!isCopied) return showNotice('Не удалось скопировать username', 'error');
    showNotice(isOwnProfile ? 'Username скопирован' : `Скопировано @${username}`, 'success');
  };
  const saveProfileMediaToDevice = (url: string) => {
    haptic();
    const fileName = `qel_${isOwnProfile ? 'profile' : 'user'}_${Date.now()}.${extensionOf(url)}`;
    void attempt(async () => showNotice(await saveFile(url, fileName), 'success'), 'Ошибка сохранения файла');
  };

  return (
    <ProfileShowcaseCard user={user} onCopyUsername={copyUsername} onAvatarClick={() => setViewing(true)}>
      {children}
      <MediaLightbox
        items={isViewing ? [{ url: picture, fileName: `${username}_avatar.${extensionOf(picture)}` }] : []}
        index={0}
        onIndexChange={() => undefined}
        onClose={() => setViewing(false)}
        onDownload={({ url }) => saveProfileMediaToDevice(url)}
      />
    </ProfileShowcaseCard>
  );
}

function extensionOf(url: string): string {
  const ending = url.split('?', 1)[0]?.split('.').at(-1)?.toLowerCase() ?? '';
  return EXTENSIONS.includes(ending) ? ending : 'png';
}
