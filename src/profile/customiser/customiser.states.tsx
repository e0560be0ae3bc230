/*
 * Lists the profile panel in typical and awkward situations for the gallery of widget states. Each
 * entry renders `Panel`, which supplies callbacks that do nothing, because a control whose
 * callback is absent would be hidden.
 */
import { showStates } from '../../widgets/gallery/states';
import { samplePictures } from '../card/testing/SampleCard';
import { blockOf, styleOf } from '../style/testing/samples';
import { CustomiserWithDrafts, type CustomiserWithDraftsProps, OWNER } from './testing/CustomiserWithDrafts';

const ignore = () => undefined;
const pictures = samplePictures(26);
const [picture = ''] = pictures;
/**
 * Five pictures, an empty slot at index 5, then two more pictures: eight entries with the hole in
 * cell #6.
 */
const withGap = [...pictures.slice(0, 5), '', ...pictures.slice(5, 7)];

/**
 * The given props are spread last, so a state can replace any default here. The width is read
 * during rendering: 639 pixels gives the compact look, 640 does not.
 */
function Panel(props: CustomiserWithDraftsProps) {
  return (
    <div style={{ display: 'flex', maxWidth: 560, height: 'calc(100dvh - 32px)' }}>
      <CustomiserWithDrafts
        unboundedScroll
        compact={innerWidth < 640}
        onPickAvatar={ignore}
        onPickBanner={ignore}
        onClearBanner={ignore}
        onPickBg={ignore}
        onClearBg={ignore}
        onPickGalleryMedia={ignore}
        onDeleteGalleryBlock={ignore}
        onDeleteGalleryMedia={ignore}
        {...props}
      />
    </div>
  );
}

/**
 * The two blocks take slots 0 to 4, so with `withGap` the empty cell comes directly after the
 * second block.
 */
const decorated = styleOf({
  galleryBlocks: [blockOf('first', '3x1', [0, 1, 2]), blockOf('second', '2x1', [3, 4])],
  galleryTileBadges: ['fire'],
  galleryTileAspects: ['1.0000'],
});

export default showStates('Кастомизация профиля', {
  Основное: () => <Panel draftDisplayName={'Очень длинное имя '.repeat(3)} draftStatusText="В пути 🌙" />,
  'Свой фон': () => <Panel initialTab="bg" user={{ ...OWNER, bgUrl: picture }} />,
  Рамки: () => <Panel initialTab="frame" />,
  'Шапка, ошибка': () => (
    <Panel initialTab="banner" user={{ ...OWNER, bannerUrl: picture }} error="Ошибка обновления шапки" />
  ),
  'Без фото': () => <Panel initialTab="gallery" />,
  Панорамы: () => <Panel initialTab="gallery" draftStyle={decorated} draftSlots={withGap} />,
  'Нет места': () => (
    <Panel
      initialTab="gallery"
      draftStyle={styleOf({ galleryTileSpans: ['2x2', '1x2', '3x1', '2x1', '1x1'] })}
      draftSlots={pictures}
    />
  ),
});
