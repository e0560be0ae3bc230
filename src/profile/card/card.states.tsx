/*
 * Sample sheets of the profile card for viewing by eye, grouped under named states. Most states
 * map a preset list to one card per entry, so a new preset appears without a change here. The
 * remaining ones combine editing, long texts, uploads and panorama blocks by hand. All of them
 * draw from the same 27 sample pictures and go through SampleCard, except the status sheet, which
 * draws the text alone.
 */
import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { showStates } from '../../widgets/gallery/states';
import { Button } from '../../widgets/kit/Button';
import { PROFILE_BACKGROUNDS } from '../presets/backgrounds';
import { BANNER_PRESETS } from '../presets/banners';
import { GALLERY_LAYOUT_PRESETS } from '../presets/gallery';
import { STATUS_COLORS, STATUS_FONTS } from '../presets/status';
import { GALLERY_TILE_BADGE_PRESETS } from '../presets/tileBadges';
import { GALLERY_TILE_BORDER_PRESETS } from '../presets/tileBorders';
import { blockOf } from '../style/testing/samples';
import { GlassButton } from './GlassButton';
import { StatusText } from './StatusText';
import { SampleCard, type SampleCardProps, samplePictures } from './testing/SampleCard';

const pictures = samplePictures(27);
const [picture] = pictures;
/**
 * An edit control without a callback is hidden, so the samples need a function even though nothing
 * should happen.
 */
const nothing = () => undefined;
/**
 * `isOwnProfile` is enough to turn editing on, since `editable` follows it by default.
 */
const editing = {
  isOwnProfile: true,
  onPickAvatar: nothing,
  onPickBanner: nothing,
  onClearBanner: nothing,
  onPickBg: nothing,
  onClearBg: nothing,
  onQuickEditStatus: nothing,
  onAddGalleryMedia: nothing,
  onDeleteGalleryMedia: nothing,
  topRightSlot: <GlassButton icon={X} title="Закрыть" onClick={nothing} />,
};
/**
 * Texts long enough to force wrapping or shortening, with a last visit three days ago.
 */
const long = {
  displayName: 'Александра Константиновна Преображенская',
  username: 'alexandra_konstantinovna_1987',
  statusText: 'На Ладоге до двенадцатого июля, связь бывает только по вечерам и только на высоком берегу 🌙',
  lastSeen: Date.now() - 3 * 86_400_000,
  isDev: true,
};

/**
 * `alignItems: start` lets each card keep its own height; flex items would otherwise stretch to
 * the tallest in their row.
 */
function Sheet({ children }: { children: ReactNode }) {
  return <div style={{ display: 'flex', flexWrap: 'wrap', alignItems: 'start', gap: 12 }}>{children}</div>;
}

/**
 * The width shrinks with a narrow container. The props come last, so a state can override both the
 * width and `compact`.
 */
function Card(props: SampleCardProps) {
  return <SampleCard compact width="min(358px, 100%)" {...props} />;
}

export default showStates('Карточка профиля', {
  // The first card is filled and wide, the second has no data of its own, and the third puts long
  // texts together with a running upload, when the add buttons are disabled.
  Правка: () => (
    <Sheet>
      <SampleCard
        {...editing}
        user={{ avatarUrl: picture, online: true, statusText: 'На Ладоге 🌙', profileMedia: pictures.slice(0, 4) }}
        look={{ bgId: 'pat-constellation', bannerPresetId: 'banner-aurora', galleryTileCaptions: ['Первая стоянка'] }}
      />
      <Card {...editing} />
      <Card
        {...editing}
        uploadingGallery
        user={{
          ...long,
          bannerUrl: picture,
          bgUrl: pictures[3],
          profileMedia: ['/uploads/gone.png', ...pictures.slice(0, 1)],
        }}
        look={{ avatarPosition: 'center', frameId: 'angel-wings', customBgBlur: 'glass' }}
      />
    </Sheet>
  ),
  // The index picks one variant of each setting per card. `slice(0, index)` gives the first card
  // no block, the second one block and the third two side by side, which leaves 6, 4 and 2 of the
  // six pictures for the grid.
  Чужая: () => (
    <Sheet>
      {(['top', 'middle', 'bottom'] as const).map((galleryPlacement, index) => (
        <Card
          key={galleryPlacement}
          user={{ ...long, profileMedia: pictures.slice(0, 6) }}
          look={{
            galleryPlacement,
            avatarPosition: ['center', 'left', 'right'][index],
            frameId: ['royal-crown', 'angel-wings', 'devil-horns'][index],
            galleryGap: ['none', 'tight', 'none'][index],
            galleryBlocks: [blockOf('a', '2x1', [0, 1]), blockOf('b', '1x2', [2, 3], 'beside')].slice(0, index),
            statusColorId: 'grad-prism',
          }}
        >
          <Button look="primary">Написать</Button>
        </Card>
      ))}
    </Sheet>
  ),
  // The pattern matches anywhere in the id. Those layouts get two pictures and the others seven,
  // enough to reach the tiles that a layout treats differently late in the list, such as slot 6 in
  // `featured-bottom`.
  Раскладки: () => (
    <Sheet>
      {GALLERY_LAYOUT_PRESETS.map(({ id, name }) => (
        <Card
          key={id}
          user={{ displayName: name, profileMedia: pictures.slice(0, /grid-1|stack|grid-2/.test(id) ? 2 : 7) }}
          look={{ galleryLayout: id }}
        />
      ))}
    </Sheet>
  ),
  'Рамки и значки': () => (
    <Sheet>
      {GALLERY_TILE_BORDER_PRESETS.map(({ id, name }, index) => (
        <Card
          key={id}
          user={{ displayName: name, profileMedia: pictures.slice(0, 3) }}
          look={{
            galleryTileBorder: id,
            galleryTileCaptions: ['Первая стоянка у маяка', '', 'Утро'],
            galleryTileBadges: GALLERY_TILE_BADGE_PRESETS.slice(1 + Math.floor(index * 1.5))
              .slice(0, 2)
              .map((badge) => badge.id),
          }}
        />
      ))}
    </Sheet>
  ),
  // The fonts of one colour follow each other, so a row of the seven columns holds a single colour
  // only while there are seven fonts.
  Статусы: () => (
    <div style={{ display: 'grid', gridTemplateColumns: 'repeat(7, 1fr)', gap: 8, fontSize: 13 }}>
      {STATUS_COLORS.flatMap((color) =>
        STATUS_FONTS.map((font) => (
          <p key={color.id + font.id}>
            <StatusText text="На Ладоге, July 🌙" font={font} color={color} />
          </p>
        )),
      )}
    </div>
  ),
  'Фоны и шапки': () => (
    <Sheet>
      {PROFILE_BACKGROUNDS.map(({ id, name }, index) => {
        // The remainder starts the banners over when there are more backgrounds than banners: with
        // 5 banners, index 5 takes the first again.
        const banner = BANNER_PRESETS[index % BANNER_PRESETS.length];
        // The empty block adds 120 px of height, so that more of the background can be seen.
        return (
          <Card
            key={id}
            user={{ displayName: name, statusText: banner?.name }}
            look={{ bgId: id, bannerPresetId: banner?.id }}
          >
            <div style={{ height: 120 }} />
          </Card>
        );
      })}
    </Sheet>
  ),
});
