/*
 * Builds the pages of a gallery lightbox from the slots and the style, and finds the page to start
 * with. Empty and foreign entries are left out, so page numbers and slot numbers differ.
 */
import type { LightboxItem } from '../../widgets/lightbox/MediaLightbox';
import { getGalleryTileBadgePreset } from '../style/lookups';
import { readPicturePath } from '../style/picturePath';
import type { ProfileStyle } from '../style/profileStyle';
import type { ProfileMedia } from '../style/slots';
import { fileNameOf } from './fileName';

export interface Lightbox {
  items: LightboxItem[];
  index: number;
}

/** All pictures of a gallery, opened at the tapped one. The slot tells two copies of a picture apart. */
export function buildProfileGalleryLightbox(
  { slots, style }: { slots: ProfileMedia; style: ProfileStyle },
  tapped: { url: string; slot?: number },
  resolveUrl: (path: string) => string,
): Lightbox | null {
  // The slot is noted before the gaps disappear, because captions and badges are looked up by it.
  const filled = slots.flatMap((path, slot) => (readPicturePath(path) ? [{ url: resolveUrl(path), slot }] : []));
  if (filled.length === 0) return null;

  // Both sides are resolved, so a tapped path can match the full address of a page.
  const copies = filled.filter(({ url }) => url === resolveUrl(tapped.url));
  const start = copies.find(({ slot }) => slot === tapped.slot) ?? copies[0];
  const items = filled.map(({ url, slot }) => {
    const badge = getGalleryTileBadgePreset(style.galleryTileBadges[slot]);
    return {
      url,
      fileName: fileNameOf(url),
      caption: style.galleryTileCaptions[slot]?.trim() || undefined,
      badgeEmoji: badge.id === 'none' ? undefined : badge.emoji,
    };
  });
  // A tapped picture that is not among the pages opens the first one.
  return { items, index: start ? filled.indexOf(start) : 0 };
}
