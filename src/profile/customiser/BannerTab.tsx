/*
 * Offers an uploaded banner picture or a built-in preset. Upload and removal go to the caller's
 * callbacks, while a preset is written to the draft as `bannerPresetId`.
 */
import { Camera } from 'lucide-react';
import { classes } from '../../widgets/kit/classes';
import { BannerSvgOverlay } from '../card/BannerSvgOverlay';
import { BANNER_PRESETS } from '../presets/banners';
import css from './BannerTab.module.css';
import { ChoiceGroup } from './controls/Choices';
import { RemoveButton, UploadButton } from './controls/PictureButtons';
import type { TabProps } from './customiserProps';

/**
 * Removing a picture doesn't touch `bannerPresetId`, and choosing a preset doesn't remove the
 * picture, so the two are kept side by side. The remove button needs both `user.bannerUrl` and its
 * callback. The list of presets gets the `bounded` class unless `unboundedScroll` is set, in which
 * case the surrounding container has to do the scrolling.
 */
export function BannerTab(props: TabProps) {
  const { user, draftStyle, setStyleField, uploadingBanner, onPickBanner, onClearBanner } = props;
  return (
    <>
      <div className={css.buttons}>
        {onPickBanner && (
          <UploadButton icon={Camera} uploading={uploadingBanner} onPress={onPickBanner}>
            Загрузить шапку 16:9 (Фото / GIF)
          </UploadButton>
        )}
        {user.bannerUrl && onClearBanner && (
          <RemoveButton uploading={uploadingBanner} onPress={onClearBanner}>
            Удалить картинку шапки и использовать пресет
          </RemoveButton>
        )}
      </div>
      <ChoiceGroup
        label="Встроенные шапки 16:9 (если не загружен файл)"
        look="sample"
        className={classes(css.banners, !props.unboundedScroll && css.bounded)}
        rows={BANNER_PRESETS}
        value={draftStyle.bannerPresetId}
        onChoose={(id) => setStyleField('bannerPresetId', id)}
      >
        {(banner) => (
          <>
            <span className={css.swatch} style={banner.style}>
              <BannerSvgOverlay kind={banner.svgOverlay} />
            </span>
            {banner.name}
          </>
        )}
      </ChoiceGroup>
    </>
  );
}
