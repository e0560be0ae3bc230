/*
 * Draws the small previews for the gallery's choices: layouts, placements on the card and panorama
 * cuts. Layouts and placements take their coordinates from tables, which the compiler checks for
 * an entry under every id. A cut has no table: its tiles are computed from the preset and used as
 * a window onto one drawn landscape. The sketches are hidden from screen readers, so the meaning
 * has to come from text beside them.
 */
import { useId } from 'react';
import { computeTileRects } from '../../panorama/tileRects';
import type { GalleryLayoutId, GalleryPlacementId } from '../../presets/gallery';
import type { PanoramaCutPreset } from '../../presets/panoramaCuts';

/** A tile is four digits: x, y, width and height on a board of 6 by 6. */
const LAYOUT_TILES = {
  'grid-3': '0023 2023 4023 0323 2323 4323',
  'grid-2': '0033 3033 0333 3333',
  featured: '0044 4022 4222 0422 2422 4422',
  bento: '0043 4023 0323 2343',
  strip: '0124 2124 4124',
  'grid-1': '1043 1343',
  'featured-bottom': '0022 2022 4022 0244 4222 4422',
  'bento-right': '0023 2043 0343 4323',
  'panorama-stack': '0062 0262 0462',
  'masonry-tall': '0034 3032 3234 0432',
  'showcase-center': '0064 0422 2422 4422',
  'checker-split': '0042 4022 0222 2242 0442 4422',
  triptych: '0036 3033 3333',
  'polaroid-wall': '0033 3033 0333 3333',
} satisfies Record<GalleryLayoutId, string>;

export function LayoutSketch({ layout }: { layout: GalleryLayoutId }) {
  // The polaroid wall has wider margins, which leave its tiles room to turn: tiles 0 and 3 by -9
  // degrees, 1 and 2 by 9. For other layouts the turn is 0.
  const [margin, tilt] = layout === 'polaroid-wall' ? [2, 9] : [1, 0];
  return (
    <svg width="36" height="36" fill="currentColor" opacity="0.75" aria-hidden="true">
      {LAYOUT_TILES[layout].split(' ').map((tile, index) => {
        // Six board units of 6 fill the 36 pixels: "4022" becomes x 24, y 0 and a size of 12 by
        // 12, drawn as 10 by 10 once the margin of 1 is taken off each side. The zeros only
        // satisfy the type, as each entry has four digits.
        const [x = 0, y = 0, width = 0, height = 0] = [...tile].map((digit) => Number(digit) * 6);
        return (
          <rect
            key={tile}
            x={x + margin}
            y={y + margin}
            width={width - 2 * margin}
            height={height - 2 * margin}
            rx="2"
            transform={`rotate(${index % 3 ? tilt : -tilt} ${x + width / 2} ${y + height / 2})`}
          />
        );
      })}
    </svg>
  );
}

/** How far down the card each piece stands. */
const PLACEMENT_ROWS = {
  top: { tiles: 18, status: 35, buttons: 43 },
  middle: { status: 19, tiles: 25, buttons: 43 },
  bottom: { status: 19, buttons: 25, tiles: 35 },
} satisfies Record<GalleryPlacementId, Record<string, number>>;

/**
 * Only three heights change with the placement. The tiles are 13 high, so at the top they run from
 * 18 to 31 and end above the status at 35.
 */
export function PlacementSketch({ placement }: { placement: GalleryPlacementId }) {
  const { tiles, status, buttons } = PLACEMENT_ROWS[placement];
  return (
    <svg width="44" height="52" fill="currentColor" opacity="0.75" aria-hidden="true">
      <rect width="44" height="52" rx="6" opacity="0.16" />
      <path d="M0 14V6q0-6 6-6h32q6 0 6 6v8z" opacity="0.3" />
      <rect x="4" y={status} width="20" height="2" rx="1" opacity="0.5" />
      {[4, 16.5, 29].map((x) => (
        <rect key={x} x={x} y={tiles} width="11" height="13" rx="2" />
      ))}
      <rect x="4" y={buttons} width="36" height="5" rx="2.5" opacity="0.4" />
    </svg>
  );
}

/** One landscape, in the pieces that the slicer would make of it. */
export function CutSketch({ cut }: { cut: PanoramaCutPreset }) {
  // A url(#id) is looked up in the whole document, so sketches on one page would share a window if
  // they shared an id.
  const clip = useId();
  // One row gets a flat box of 66 by 26. With more rows the width follows the columns: 3 of them
  // give 6 + 48 = 54, and the window moves right by (66 - 54) / 2 = 6 to stand in the middle.
  const size = cut.rows === 1 ? { width: 66, height: 26 } : { width: 6 + cut.cols * 16, height: 42 };
  return (
    <svg width="66" height="42" fill="currentColor" aria-hidden="true">
      <clipPath id={clip} transform={`translate(${(66 - size.width) / 2} ${(42 - size.height) / 2})`}>
        {computeTileRects(size, cut).map(({ sx, sy, sw, sh }) => (
          <rect key={`${sx} ${sy}`} x={sx + 1} y={sy + 1} width={sw - 2} height={sh - 2} rx="1.5" />
        ))}
      </clipPath>
      <g clipPath={`url(#${clip})`}>
        <rect width="66" height="42" opacity="0.25" />
        <path d="M0 30l12-8 8 5 13-15 14 16 8-6 11 8v12H0z" opacity="0.65" />
      </g>
    </svg>
  );
}
