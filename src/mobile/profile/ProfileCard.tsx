/*
 * Wraps the shared profile card with the actions of the phone version. Copying the username
 * reports its outcome in a notice, and a picture opens in the viewer, whose download button leads
 * back to the save function here. File names for viewing and saving both get their extension from
 * the url.
 */
import type { ComponentProps } from 'react';
import { haptic } from '../../core/native/haptic';
import { saveFile } from '../../core/transfer/saveFile';
import { ProfileShowcaseCard } from '../../profile/card/ProfileShowcaseCard';
import { useProfileViewer } from '../../profile/viewer/useProfileViewer';
import { copyText } from '../../widgets/kit/copyText';
import { useBriefFlag } from '../../widgets/kit/useBriefFlag';
import { showNotice } from '../../widgets/notices/notices';
import { useAction } from '../../widgets/notices/useAction';

const EXTENSIONS = ['png', 'jpg', 'jpeg', 'gif', 'webp', 'mp4', 'webm'];

/** The shared card with what a tap does on a phone: copy the username, view and save the pictures. */
export function ProfileCard(card: ComponentProps<typeof ProfileShowcaseCard>) {
  const { user, isOwnProfile } = card;
  const { attempt } = useAction();
  const [isCopied, showCopied] = useBriefFlag();

  const copyUsername = async () => {
    haptic();
    // `copyText` reports failure by its result, so this return keeps the copied mark and the
    // success notice from showing.
    if (!(await copyText(`@${user.username}`))) return showNotice('Не удалось скопировать username', 'error');
    showCopied();
    showNotice(isOwnProfile ? 'Username скопирован' : `Скопировано @${user.username}`, 'success');
  };
  const saveProfileMediaToDevice = (url: string) => {
    haptic();
    const fileName = `qel_${isOwnProfile ? 'profile' : 'user'}_${Date.now()}.${extensionOf(url)}`;
    // The text of the success notice is whatever `saveFile` resolves to, so it can only show after
    // the saving has finished.
    void attempt(async () => showNotice(await saveFile(url, fileName), 'success'), 'Ошибка сохранения файла', url);
  };
  const viewer = useProfileViewer(card, {
    nameOf: (url, purpose) => `${user.username}_${purpose}.${extensionOf(url)}`,
    onDownload: ({ url }) => saveProfileMediaToDevice(url),
  });

  // The order of the props matters: `card` is spread last, so whatever the caller passes wins over
  // the defaults and the viewer's handlers.
  return (
    <>
      <ProfileShowcaseCard
        compact
        editable={false}
        copiedUsername={isCopied}
        onCopyUsername={copyUsername}
        {...viewer.handlers}
        {...card}
      />
      {viewer.lightbox}
    </>
  );
}

function extensionOf(url: string): string {
  // Drops the query first, since it may contain dots: 'a/photo.JPG?v=1.2' gives 'jpg'.
  const ending = url.split('?', 1)[0]?.split('.').at(-1)?.toLowerCase() ?? '';
  // An ending outside the list, or a url without one, falls back to 'png', so a piece of a path
  // never ends up as an extension.
  return EXTENSIONS.includes(ending) ? ending : 'png';
}
