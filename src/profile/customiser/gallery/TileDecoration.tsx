/*
 * Edits the decoration of gallery tiles: size, sticker and caption for the selected tile, and one
 * border style shared by the gallery. The selection and the open state both live in `board`, so
 * pressing another picture points the same pickers at that slot. Entries for a tile sit in
 * parallel lists of the draft style, indexed by slot, and `TilePickers` writes them through a
 * single function that pads the list before and after the change.
 */
import { ChevronDown, ChevronUp, SlidersHorizontal, X } from 'lucide-react';
import { TextField } from '../../../widgets/fields/TextField';
import { classes } from '../../../widgets/kit/classes';
import { Icon } from '../../../widgets/kit/Icon';
import { IconButton } from '../../../widgets/kit/IconButton';
import { Tag } from '../../../widgets/kit/Tag';
import { GALLERY_TILE_SPAN_PRESETS, PROFILE_TILE_CAPTION_MAX } from '../../presets/gallery';
import { GALLERY_TILE_BADGE_PRESETS } from '../../presets/tileBadges';
import { GALLERY_TILE_BORDER_PRESETS, type GalleryTileBorderPreset } from '../../presets/tileBorders';
import { padTileAspects, padTileBadges, padTileCaptions, padTileSpans } from '../../style/tileDecoration';
import { ChoiceGroup } from '../controls/Choices';
import { Group, Note, TextButton } from '../controls/Group';
import { SegmentGroup } from '../controls/SegmentGroup';
import type { TabProps } from '../customiserProps';
import type { GalleryTabProps } from './GalleryTab';
import css from './TileDecoration.module.css';

/** Each also cleans its entries: a caption loses its line breaks here. */
const PAD_LIST = {
  galleryTileSpans: padTileSpans,
  galleryTileBadges: padTileBadges,
  galleryTileCaptions: padTileCaptions,
  galleryTileAspects: padTileAspects,
};

export function TileDecoration(props: GalleryTabProps) {
  const { board, draftStyle, setStyleField } = props;
  // Three cases follow. Closed, just the toggle remains, still tagged with the selected cell; open
  // without a selection, a note asks for one; open with a selection, the pickers appear. The
  // border choice needs no selection, as it is one value for the gallery.
  const { selectedSlot, decorationOpen: open } = board;

  return (
    <>
      <button
        type="button"
        className={css.toggle}
        data-qel-advanced-tile-decor-toggle="true"
        aria-expanded={open}
        onClick={() => board.setDecorationOpen(!open)}
      >
        <Icon of={SlidersHorizontal} size={20} />
        Дополнительное оформление плиток
        {selectedSlot !== null && <Tag>#{selectedSlot + 1}</Tag>}
        <Icon of={open ? ChevronUp : ChevronDown} size={20} className={css.chevron} />
      </button>
      {open && selectedSlot !== null && <TilePickers {...props} slot={selectedSlot} />}
      {open && selectedSlot === null && (
        <Note>Выберите любое загруженное фото на доске выше, чтобы задать его размер, стикер в углу и подпись.</Note>
      )}
      {open && (
        <ChoiceGroup
          label="Рамки и стиль плиток"
          className={css.borders}
          rows={GALLERY_TILE_BORDER_PRESETS}
          value={draftStyle.galleryTileBorder}
          onChoose={(id) => setStyleField('galleryTileBorder', id)}
        >
          {(border) => (
            <>
              <BorderSample border={border} />
              {border.name}
            </>
          )}
        </ChoiceGroup>
      )}
    </>
  );
}

/**
 * Keeps no copy of the values: they are read from the draft on each render, so a change of `slot`
 * shows the entries of the new tile at once.
 */
function TilePickers({ slot, draftStyle, onChangeStyle }: TabProps & { slot: number }) {
  // The stored lists may be shorter than the gallery, so a missing entry reads as 'auto' here and
  // as an empty caption below.
  const aspect = draftStyle.galleryTileAspects[slot] ?? 'auto';
  const caption = draftStyle.galleryTileCaptions[slot] ?? '';
  const captionLabel = `Подпись к фото #${slot + 1}`;

  // One writer serves the four lists. It works on the latest style instead of the one rendered, so
  // two quick changes do not overwrite each other.
  const setEntry = (list: keyof typeof PAD_LIST, entry: string) =>
    onChangeStyle((style) => {
      // Padding comes first because `with` throws a RangeError for an index outside the list: a
      // stored list of one badge could not take an entry for slot 4. The type is widened to
      // strings so that the same code fits lists with different kinds of entries.
      const entries: string[] = PAD_LIST[list](style[list]);
      // `with` returns a copy, so the earlier draft is left unchanged. The second padding cleans
      // the entry just written, which is how a pasted caption loses its line breaks.
      return { ...style, [list]: PAD_LIST[list](entries.with(slot, entry)) };
    });
  // The counter beside the title uses the string length, which counts UTF-16 units: "Кот 🌙" takes
  // 6, since the moon counts as two.
  const setCaption = (text: string) => setEntry('galleryTileCaptions', text);

  return (
    <>
      <SegmentGroup
        label={`Размер плитки #${slot + 1}`}
        rows={GALLERY_TILE_SPAN_PRESETS}
        text={({ shortLabel }) => shortLabel}
        tooltip={({ name }) => name}
        value={draftStyle.galleryTileSpans[slot] ?? 'auto'}
        onChoose={(id) => setEntry('galleryTileSpans', id)}
      >
        {aspect !== 'auto' && (
          <Note className={css.aspect}>
            <span>
              Пропорция ячейки: <b>{aspect}</b>
            </span>
            <TextButton onClick={() => setEntry('galleryTileAspects', 'auto')}>Сбросить</TextButton>
          </Note>
        )}
      </SegmentGroup>
      <ChoiceGroup
        label="Стикер в угол"
        look="sign"
        rows={GALLERY_TILE_BADGE_PRESETS}
        tooltip={({ name }) => name}
        value={draftStyle.galleryTileBadges[slot]}
        onChoose={(id) => setEntry('galleryTileBadges', id)}
      >
        {({ emoji }) => (emoji ? <span className={css.emoji}>{emoji}</span> : 'Без')}
      </ChoiceGroup>
      <Group title={captionLabel} end={`${caption.length}/${PROFILE_TILE_CAPTION_MAX}`}>
        <TextField
          aria-label={captionLabel}
          placeholder="Например: Любимый кадр с поездки..."
          dir="auto"
          maxLength={PROFILE_TILE_CAPTION_MAX}
          value={caption}
          onChange={setCaption}
          suffix={caption && <IconButton icon={X} label="Очистить подпись" onClick={() => setCaption('')} />}
        />
      </Group>
    </>
  );
}

/**
 * The preset is split over two elements: `wrapperStyle` goes on the outer span, the class and
 * `style` on the inner one. A Polaroid preset adds the `print` class to the inner span.
 */
function BorderSample({ border }: { border: GalleryTileBorderPreset }) {
  return (
    <span style={border.wrapperStyle}>
      <span className={classes(css.sample, border.className, border.isPolaroid && css.print)} style={border.style} />
    </span>
  );
}
