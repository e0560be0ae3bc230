/*
 * Draws the banner of a profile card: the user's own picture if its url resolves, else the
 * preset's style and drawing. When `editable` is set, two groups of buttons lie on it, one for the
 * banner and one for the background of the whole card. A button is shown only if the caller gave
 * its callback, and the two that remove a picture also need one to be set.
 */
import { Camera, Image, Trash2 } from 'lucide-react';
import type { KnownUser } from '../../people/completeUser';
import { BoundedImage } from '../../widgets/kit/BoundedImage';
import { classes } from '../../widgets/kit/classes';
import { getBannerPreset } from '../style/lookups';
import type { ProfileStyle } from '../style/profileStyle';
import { BannerSvgOverlay } from './BannerSvgOverlay';
import css from './CardBanner.module.css';
import type { BannerActions } from './cardProps';
import { GlassButton } from './GlassButton';
import { usePictureUrl } from './usePictureUrl';

interface CardBannerProps {
  user: KnownUser;
  style: ProfileStyle;
  editable: boolean;
  actions: BannerActions;
}

/**
 * The picture is wrapped in a button only when `onBannerClick` is given, so otherwise it takes no
 * keyboard focus.
 */
export function CardBanner({ user, style, editable, actions }: CardBannerProps) {
  // The busy flags are separate: `uploadingBanner` disables both banner buttons and `uploadingBg`
  // both background buttons, so neither upload blocks the other group.
  const { uploadingBanner, uploadingBg, onBannerClick, onPickBanner, onClearBanner, onPickBg, onClearBg } = actions;
  // The hook returns the function that resolves a url. The removing button tests `user.bannerUrl`
  // instead of `src`, so a banner that doesn't resolve can still be removed while the preset is
  // showing.
  const src = usePictureUrl()(user.bannerUrl);
  const preset = getBannerPreset(style.bannerPresetId);
  // Falsy when there is no `src`, and the markup relies on that: either this picture is drawn or
  // the preset's drawing, not both.
  const picture = src && <BoundedImage src={src} alt="Шапка профиля" className={css.picture} draggable={false} />;

  return (
    <div className={css.banner} style={src ? undefined : preset.style}>
      {!picture && <BannerSvgOverlay kind={preset.svgOverlay} moves />}
      {picture && onBannerClick ? (
        <button type="button" className={css.open} onClick={onBannerClick}>
          {picture}
        </button>
      ) : (
        picture
      )}
      {editable && (
        <>
          <div className={css.bannerControls}>
            {onPickBanner && (
              <GlassButton
                icon={Camera}
                title="Загрузить шапку 16:9 (Фото или GIF)"
                disabled={uploadingBanner}
                onClick={onPickBanner}
              >
                {uploadingBanner ? 'Загрузка...' : 'Шапка 16:9 / GIF'}
              </GlassButton>
            )}
            {user.bannerUrl && onClearBanner && (
              <GlassButton
                icon={Trash2}
                title="Убрать картинку шапки"
                disabled={uploadingBanner}
                onClick={onClearBanner}
              />
            )}
          </div>
          <div className={classes(css.backgroundControls, css[style.avatarPosition])}>
            {onPickBg && (
              <GlassButton
                icon={Image}
                title="Загрузить свой фон профиля (Фото или GIF)"
                disabled={uploadingBg}
                onClick={onPickBg}
              >
                {uploadingBg ? 'Загрузка...' : 'Фон профиля'}
              </GlassButton>
            )}
            {user.bgUrl && onClearBg && (
              <GlassButton icon={Trash2} title="Удалить свой фон" disabled={uploadingBg} onClick={onClearBg} />
            )}
          </div>
        </>
      )}
    </div>
  );
}
