import { showStates } from '../../widgets/gallery/states';
import { blockOf, styleOf } from '../style/testing/samples';
import {
  CustomiserWithDrafts,
  type CustomiserWithDraftsProps,
  OWNER,
  picturesOf,
} from './testing/CustomiserWithDrafts';

const ignore = () => undefined;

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

const decorated = styleOf({
  galleryBlocks: [blockOf('first', '3x1', [0, 1, 2]), blockOf('second', '2x1', [3, 4])],
  galleryTileBadges: ['fire'],
  galleryTileAspects: ['1.0000'],
});

export default showStates('Кастомизация профиля', {
  Основное: () => <Panel draftDisplayName={'Очень длинное имя '.repeat(3)} draftStatusText="В пути 🌙" />,
  'Свой фон': () => <Panel initialTab="bg" user={{ ...OWNER, bgUrl: '/uploads/a.png' }} />,
  Рамки: () => <Panel initialTab="frame" />,
  'Шапка, ошибка': () => (
    <Panel initialTab="banner" user={{ ...OWNER, bannerUrl: '/uploads/a.png' }} error="Ошибка обновления шапки" />
  ),
  'Без фото': () => <Panel initialTab="gallery" />,
  Панорамы: () => <Panel initialTab="gallery" draftStyle={decorated} draftSlots={picturesOf('abcde.fg')} />,
  'Нет места': () => (
    <Panel
      initialTab="gallery"
      draftStyle={styleOf({ galleryTileSpans: ['2x2', '1x2', '3x1', '2x1', '1x1'] })}
      draftSlots={picturesOf('abcdefghijklmnopqrstuvwxyz')}
    />
  ),
});
