/*
 * Keeps the state of the full-size viewer for a profile card. A click handler builds the list of
 * pictures and stores it, which makes the lightbox appear; paging replaces only the index, and
 * closing stores null. The caller has to render the returned lightbox itself.
 */
import { useState } from 'react';
import type { KnownUser } from '../../people/completeUser';
import { type LightboxItem, MediaLightbox } from '../../widgets/lightbox/MediaLightbox';
import { useSession } from '../../widgets/session/SessionProvider';
import { readPicturePath } from '../style/picturePath';
import { type ProfileStyle, resolveProfileStyle } from '../style/profileStyle';
import { type ProfileMedia, padGallerySlots } from '../style/slots';
import { buildProfileGalleryLightbox, type Lightbox } from './galleryLightbox';

interface ShownProfile {
  user: KnownUser;
  /**
   * Each preview replaces its saved counterpart on its own, so one may be given without the other.
   */
  previewStyle?: ProfileStyle;
  previewMedia?: ProfileMedia;
}

interface ViewerOptions {
  nameOf(url: string, purpose: 'avatar' | 'banner'): string;
  onDownload(item: LightboxItem): void;
}

/** The card's pictures at full size: the handlers for the card, and the lightbox to render beside it. */
export function useProfileViewer({ user, previewStyle, previewMedia }: ShownProfile, options: ViewerOptions) {
  const { resolveUrl } = useSession().environment.server;
  // Holds the pictures as they were at the click; later changes to the profile do not reach an
  // open lightbox.
  const [shown, setShown] = useState<Lightbox | null>(null);

  const openSinglePictureLightbox = (path: string, purpose: 'avatar' | 'banner') => {
    // An empty path means that there is no acceptable picture, and the click does nothing.
    if (path) setShown({ items: [{ url: resolveUrl(path), fileName: options.nameOf(path, purpose) }], index: 0 });
  };
  const openGalleryLightbox = (url: string, slot?: number) => {
    const slots = padGallerySlots(previewMedia ?? user.profileMedia);
    // Without a preview the whole user is passed, and the resolver finds the style inside.
    const style = resolveProfileStyle(previewStyle ?? user);
    setShown(buildProfileGalleryLightbox({ slots, style }, { url, slot }, resolveUrl));
  };

  return {
    handlers: {
      // The original is preferred. A rejected path comes back as empty text rather than null, so
      // the fallback needs || and not ??.
      onAvatarClick: () =>
        openSinglePictureLightbox(readPicturePath(user.avatarOriginalUrl) || readPicturePath(user.avatarUrl), 'avatar'),
      onBannerClick: () => openSinglePictureLightbox(readPicturePath(user.bannerUrl), 'banner'),
      onGalleryClick: openGalleryLightbox,
    },
    lightbox: shown && (
      <MediaLightbox
        {...shown}
        onIndexChange={(index) => setShown({ ...shown, index })}
        onClose={() => setShown(null)}
        onDownload={options.onDownload}
      />
    ),
  };
}
