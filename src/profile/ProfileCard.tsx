/*
 * Draws a person's card: avatar, name, a username that is copied on a click, presence and an
 * optional status, with the caller's children below. A click on the avatar sets `isViewing`, which
 * gives the lightbox its one item; closing it empties the list again. The lightbox hands the shown
 * url back to `save`. A copy and a finished save both report through a notice.
 */
import { Copy } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { excerpt } from '../core/excerpt';
import { haptic } from '../core/native/haptic';
import { saveFile } from '../core/native/saveFile';
import { useFrame } from '../mobile/frame';
import type { KnownUser } from '../mobile/navigation';
import { FramedAvatar } from '../widgets/avatar/FramedAvatar';
import { LongText } from '../widgets/format/LongText';
import { copyText } from '../widgets/kit/copyText';
import { Icon } from '../widgets/kit/Icon';
import { Tag } from '../widgets/kit/Tag';
import { MediaLightbox } from '../widgets/lightbox/MediaLightbox';
import { showNotice } from '../widgets/notices/notices';
import { useSession } from '../widgets/session/SessionProvider';
import css from './ProfileCard.module.css';
import { extensionOf } from './userPicture';

interface ProfileCardProps {
  user: KnownUser;
  /**
   * Changes only the wording of the copy notice and the name of the saved file.
   */
  isOwn?: boolean;
  /** What can be done, under the person. */
  children?: ReactNode;
}

/** Picture, name and status of a person. */
export function ProfileCard({ user, isOwn, children }: ProfileCardProps) {
  const { resolveUrl } = useSession().surroundings.server;
  const { attempt } = useFrame();
  const [isViewing, setViewing] = useState(false);
  const { username, displayName, avatarUrl = '', avatarOriginalUrl, online } = user;
  // With `||` any falsy original falls back to the avatar. This url is for the lightbox; the card
  // itself draws `avatarUrl`.
  const picture = resolveUrl(avatarOriginalUrl || avatarUrl);

  const copy = async () => {
    haptic();
    const isCopied = await copyText(`@${username}`);
    // Returns here, so that a failed copy doesn't announce success as well.
    if (!isCopied) return showNotice('Не удалось скопировать username', 'error');
    showNotice(isOwn ? 'Username скопирован' : `Скопировано @${username}`);
  };
  const save = (url: string) => {
    haptic();
    // The time in milliseconds keeps repeated saves apart. One's own picture saved at 5000 with
    // the extension `png` becomes `qel_profile_5000.png`. The name in the lightbox item isn't used
    // for this.
    const fileName = `qel_${isOwn ? 'profile' : 'user'}_${Date.now()}.${extensionOf(url)}`;
    // The save is awaited inside the callback, so its rejection reaches `attempt` together with
    // the message for it.
    void attempt(async () => showNotice(await saveFile(url, fileName)), 'Ошибка сохранения файла');
  };

  return (
    <article className={css.card}>
      <FramedAvatar
        url={avatarUrl}
        name={displayName}
        frameId={user.profileStyle?.frameId}
        online={online}
        size={96}
        title={avatarUrl ? 'Открыть фото профиля' : undefined}
        onClick={avatarUrl ? () => setViewing(true) : undefined}
      />
      <h2 className={css.name}>
        <bdi>{excerpt(displayName)}</bdi> {user.isDev && <Tag>DEV</Tag>}
      </h2>
      <p className={css.line}>
        <button type="button" title="Скопировать @username" onClick={copy}>
          @{username}
          <Icon of={Copy} size={14} />
        </button>
        • {online ? <b>В сети</b> : 'Не в сети'}
      </p>
      {user.statusText && (
        <p dir="auto" className={css.status} data-qel-status="true">
          <LongText text={user.statusText} />
        </p>
      )}
      {children}
      <MediaLightbox
        items={isViewing ? [{ url: picture, fileName: `${username}_avatar.${extensionOf(picture)}` }] : []}
        index={0}
        onIndexChange={() => undefined}
        onClose={() => setViewing(false)}
        onDownload={({ url }) => save(url)}
      />
    </article>
  );
}
