/*
 * Builds the gallery tab: upload, placement, layout and gaps first, then the panorama tools, the
 * list of blocks, the slot board and the decoration of single tiles. The parts share the `board`
 * and `panorama` states received in the props, so a cell pressed on the board is at once the start
 * point in the panorama section and the subject of the decoration pickers. Choices about the look
 * go into the draft style.
 */
import { Upload } from 'lucide-react';
import { useRef } from 'react';
import {
  GALLERY_GAP_PRESETS,
  GALLERY_LAYOUT_PRESETS,
  GALLERY_PLACEMENT_PRESETS,
  type GalleryLayoutId,
} from '../../presets/gallery';
import { padTileAspects } from '../../style/tileDecoration';
import { ChoiceGroup } from '../controls/Choices';
import { TextButton } from '../controls/Group';
import { UploadButton } from '../controls/PictureButtons';
import { SegmentGroup } from '../controls/SegmentGroup';
import type { TabProps } from '../customiserProps';
import { BlockList } from './BlockList';
import css from './GalleryTab.module.css';
import { PanoramaSection } from './PanoramaSection';
import { SlotBoard } from './SlotBoard';
import { LayoutSketch, PlacementSketch } from './sketches';
import { TileDecoration } from './TileDecoration';
import type { PanoramaCutState } from './usePanoramaCut';
import type { SlotBoardState } from './useSlotBoard';

/** The other layouts shape their tiles themselves. */
const LAYOUTS_KEEPING_ASPECTS: readonly GalleryLayoutId[] = ['grid-1', 'grid-2', 'grid-3'];

/**
 * Both states come from outside the tab, and the child sections receive them by spreading the same
 * props.
 */
export interface GalleryTabProps extends TabProps {
  board: SlotBoardState;
  panorama: PanoramaCutState;
}

export function GalleryTab(props: GalleryTabProps) {
  const { board, draftStyle, setStyleField, onChangeStyle, onPickGalleryMedia } = props;
  // Lets the board, which stands further down, bring the panorama section back into view through
  // `showPanoramas`.
  const panoramaSection = useRef<HTMLElement>(null);
  // One tile with a value other than 'auto' is enough to offer the reset. An empty list offers
  // none.
  const hasOwnAspects = draftStyle.galleryTileAspects.some((aspect) => aspect !== 'auto');

  // The padding function is called without a list, so nothing of the old proportions is carried
  // over. This resets the whole gallery, while the decoration section can reset one tile.
  const resetAspects = () => setStyleField('galleryTileAspects', padTileAspects());
  const showPanoramas = () => panoramaSection.current?.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
  const chooseLayout = (galleryLayout: GalleryLayoutId) => {
    // A new layout drops the stored blocks, but the slots are not touched. The function form
    // builds on the latest draft, so other changes made in the same event are kept.
    onChangeStyle((style) => ({ ...style, galleryLayout, galleryBlocks: [] }));
    // Going to 'grid-2' keeps the proportions, going to 'featured' resets them. This is a second
    // style change within one press and must not undo the layout set just before.
    if (!LAYOUTS_KEEPING_ASPECTS.includes(galleryLayout)) resetAspects();
  };

  return (
    <>
      {onPickGalleryMedia && board.freeCount > 0 && (
        <UploadButton
          data-qel-gallery-upload-btn="true"
          icon={Upload}
          uploading={props.uploadingGallery}
          onPress={onPickGalleryMedia}
        >
          Загрузить фото (Фото / GIF)
        </UploadButton>
      )}
      <ChoiceGroup
        label="Где находятся фото в профиле"
        className={css.placements}
        rows={GALLERY_PLACEMENT_PRESETS}
        value={draftStyle.galleryPlacement}
        onChoose={(id) => setStyleField('galleryPlacement', id)}
      >
        {({ id, name, hint }) => (
          <>
            <PlacementSketch placement={id} />
            <b>{name}</b>
            {hint}
          </>
        )}
      </ChoiceGroup>
      <ChoiceGroup
        label="Вид сетки плиток"
        end={hasOwnAspects && <TextButton onClick={resetAspects}>Сбросить пропорции (авто)</TextButton>}
        rows={GALLERY_LAYOUT_PRESETS}
        tooltip={({ hint }) => hint}
        value={draftStyle.galleryLayout}
        onChoose={chooseLayout}
      >
        {({ id, name }) => (
          <>
            <LayoutSketch layout={id} />
            {name}
          </>
        )}
      </ChoiceGroup>
      <SegmentGroup
        label="Зазоры между плитками"
        rows={GALLERY_GAP_PRESETS}
        tooltip={({ hint }) => hint}
        value={draftStyle.galleryGap}
        onChoose={(id) => setStyleField('galleryGap', id)}
      />
      <PanoramaSection {...props} ref={panoramaSection} />
      <BlockList {...props} />
      <SlotBoard {...props} onShowPanoramas={showPanoramas} />
      <TileDecoration {...props} />
    </>
  );
}
