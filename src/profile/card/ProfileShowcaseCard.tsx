/*
 * Assembles the decorated profile card from its background, banner, identity, status, gallery and
 * the caller's children. Previews replace the saved name, username, status, style and gallery, and
 * the style is resolved once here and handed to the parts. Props not picked out by name travel on
 * in `actions`, from which the banner, identity and gallery take their callbacks.
 */
import { type CSSProperties, useMemo } from 'react';
import { classes } from '../../widgets/kit/classes';
import { getBgPreset } from '../style/lookups';
import { readPicturePath } from '../style/picturePath';
import { resolveProfileStyle } from '../style/profileStyle';
import { trimGallerySlots } from '../style/slots';
import { CardBanner } from './CardBanner';
import { CardIdentity } from './CardIdentity';
import { CardStatus } from './CardStatus';
import { CustomBackground } from './CustomBackground';
import type { ProfileShowcaseCardProps } from './cardProps';
import { GallerySection } from './gallery/GallerySection';
import css from './ProfileShowcaseCard.module.css';

/** A person's profile with all its decoration. It keeps no state: drafts come in as previews, actions go out as callbacks. */
export function ProfileShowcaseCard({
  user,
  previewStyle,
  previewStatusText = user.statusText ?? '',
  previewDisplayName = user.displayName,
  previewUsername = user.username,
  previewMedia = user.profileMedia,
  isOwnProfile = false,
  editable = isOwnProfile,
  compact = false,
  tall = false,
  scrolls = false,
  scroller,
  showGallery = true,
  cardClassName,
  onQuickEditStatus,
  topRightSlot,
  children,
  ...actions
}: ProfileShowcaseCardProps) {
  // A preview replaces the saved style as a whole; fields it lacks aren't filled in from the
  // user's own.
  const profileStyle = previewStyle ?? user.profileStyle;
  // Resolved again only when the object itself changes, so a caller that builds a new
  // `previewStyle` on each render loses the reuse.
  const style = useMemo(() => resolveProfileStyle({ profileStyle }), [profileStyle]);
  const { galleryPlacement: placement, avatarPosition } = style;
  const background = getBgPreset(style.bgId);
  // The custom properties hand the preset's colours to the stylesheet. React's style type doesn't
  // know them, hence the cast below.
  const paint = { ...background.style, '--card-edge': background.borderColor, '--card-base': background.baseColor };

  // The owner sees a tile for a picture that can't be drawn, to be able to delete it. For others its slot is empty.
  const slots = trimGallerySlots(editable ? previewMedia : trimGallerySlots(previewMedia).map(readPicturePath));
  // An editor gets the section even with no slots, a visitor only if some are left after trimming.
  // `showGallery` set to false hides it from both.
  const gallery = showGallery && (editable || slots.length > 0) && (
    <GallerySection actions={actions} slots={slots} style={style} editable={editable} className={css.gallery} />
  );
  // Built once and placed in one of two spots below. Withholding `onQuickEditStatus` is what makes
  // the status read-only for visitors.
  const status = (
    <CardStatus text={previewStatusText} style={style} onEdit={editable ? onQuickEditStatus : undefined} />
  );

  // The placement sets the order in the body. `top` gives identity, gallery, status, children;
  // `bottom` gives identity with the status inside, children, gallery; any other value gives
  // identity with the status inside, gallery, children. `tall` has an effect only for a user with
  // a background picture.
  return (
    <article
      className={classes(
        css.card,
        compact && css.compact,
        tall && user.bgUrl && css.tall,
        scrolls && css.scrolls,
        cardClassName,
      )}
      style={paint as CSSProperties}
      data-qel-profile-editable={editable}
    >
      <CustomBackground url={user.bgUrl} style={style} />
      {topRightSlot && <div className={css.corner}>{topRightSlot}</div>}
      <div ref={scroller} className={css.content}>
        <CardBanner actions={actions} user={user} style={style} editable={editable} />
        <div className={classes(css.body, css[avatarPosition], css[placement])}>
          <CardIdentity
            actions={actions}
            user={{ ...user, displayName: previewDisplayName, username: previewUsername }}
            style={style}
            editable={editable}
            compact={compact}
          >
            {placement !== 'top' && status}
          </CardIdentity>
          {placement !== 'bottom' && gallery}
          {placement === 'top' && <div className={css.status}>{status}</div>}
          <div className={css.actions}>{children}</div>
          {placement === 'bottom' && gallery}
        </div>
      </div>
    </article>
  );
}
