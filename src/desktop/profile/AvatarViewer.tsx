/*
 * Shows one picture in the shared lightbox and lets the user save it. The address is resolved
 * against the session's server for both display and download, while the file name is taken from
 * the address as it was given.
 */
import { saveFile } from '../../core/transfer/saveFile';
import { fileNameOf } from '../../profile/viewer/fileName';
import { MediaLightbox } from '../../widgets/lightbox/MediaLightbox';
import { useAction } from '../../widgets/notices/useAction';
import { useSession } from '../../widgets/session/SessionProvider';

interface AvatarViewerProps {
  /** A full address or a server path. */
  url: string;
  closeLabel?: string;
  onClose: () => void;
}

/** The picture of a person or a room at full size. */
export function AvatarViewer({ url, closeLabel, onClose }: AvatarViewerProps) {
  const { resolveUrl } = useSession().environment.server;
  const { attempt } = useAction();
  const fileName = fileNameOf(url);

  // There is a single item at index 0 and nowhere to move to, so index changes are ignored.
  return (
    <MediaLightbox
      items={[{ url: resolveUrl(url), fileName }]}
      index={0}
      closeLabel={closeLabel}
      onIndexChange={() => undefined}
      onClose={onClose}
      onDownload={(item) => void attempt(() => saveFile(item.url, fileName), 'Не удалось загрузить файл', item.url)}
    />
  );
}
