/*
 * Draws small repeating background pictures as SVG markup and hands each one to svgDataUrl once,
 * when the module loads. Every constant gives a width, a height and a fragment, which the shared
 * wrapper turns into a full document. Those two numbers set the coordinate system of the fragment,
 * so changing one without redrawing the paths breaks the match between opposite edges.
 */
import { svgDataUrl } from './makers';

/** Lines leave a tile at the height and slope at which they enter it, so that no seam shows. */
function tile(width: number, height: number, drawing: string): string {
  // The root has a viewBox but no size of its own, and "none" lets the drawing stretch to any box,
  // even out of proportion. Shapes inherit no fill and get no stroke by default, so each must be
  // given at least one. The fragment goes in unescaped and must be well-formed XML.
  return svgDataUrl(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" preserveAspectRatio="none" fill="none">${drawing}</svg>`,
  );
}

/**
 * The first curve enters at y=30 and ends at 44-14=30; its slope is -8/24 at the start and -6/18
 * at the end.
 */
export const TOPO_SVG = tile(
  220,
  220,
  `<path stroke="#22d3ee" opacity=".26" d="M0 30C24 22 40 4 72 8s52 36 88 36 42-8 60-14M0 112c28-10 38-46 74-42s44 52 82 54 44-5 64-12"/>
  <path stroke="#a78bfa" opacity=".26" d="M0 62c26-9 40-34 73-30s48 42 85 43 42-6 62-13M0 198c24-7 44-20 76-14s50 26 84 24 40-4 60-10"/>
  <path stroke="#f472b6" opacity=".22" d="M0 146c28-9 44-26 76-20s44 32 80 33 44-7 64-13"/>`,
);

/**
 * The stem from y=65.3 to 98 meets the top corner of the hexagon in the tile below. Stems and
 * slanted sides of neighbouring tiles close the hexagons in between.
 */
export const HEX_SVG = tile(
  56,
  98,
  `<path stroke="#38bdf8" opacity=".22" d="M28 0 0 16.3V49l28 16.3L56 49V16.3zM28 65.3V98"/>
  <path stroke="#a78bfa" fill="#a78bfa" fill-opacity=".2" opacity=".22" d="M28 12 10 22.4v20.5l18 10.4 18-10.4V22.4z"/>`,
);

/**
 * Each "t" mirrors the arc before it, so a full wave takes 120 units, exactly the tile width.
 */
export const WAVES_SVG = tile(
  120,
  40,
  `<path stroke="#2dd4bf" opacity=".26" stroke-width="1.4" d="M-60 12q30 16 60 0t60 0 60 0 60 0"/>
  <path stroke="#38bdf8" opacity=".09" stroke-width="5" d="M-45 28q30 14 60 0t60 0 60 0M-105 28q30-14 60 0"/>`,
);

/**
 * A zero-length "h0" line shows only because of its round caps, as a dot as wide as the stroke.
 */
export const STARS_SVG = tile(
  140,
  140,
  `<g stroke="#e0e7ff" stroke-linecap="round">
    <path opacity=".35" stroke-width="1.4" d="M52 14h0M126 70h0M70 126h0"/>
    <path opacity=".55" stroke-width="2.2" d="M16 44h0M108 22h0M24 108h0"/>
  </g>
  <path fill="#fde68a" opacity=".5" d="M84 72q1 7 8 8-7 1-8 8-1-7-8-8 7-1 8-8"/>`,
);

/**
 * The line uses relative steps but the stars absolute positions: 14+34, 30+4 gives the star at
 * 48,34. Moving one vertex shifts all later ones away from their stars.
 */
export const CONSTELLATION_SVG = tile(
  160,
  160,
  `<g stroke="#bae6fd" stroke-linecap="round">
    <path opacity=".13" d="m14 30 34 4 18 22 24 24-2 32 42 20 18-32-58-20"/>
    <path opacity=".5" stroke-width="2.4" d="M48 34h0M90 80h0M88 112h0"/>
    <path opacity=".55" stroke-width="3.4" d="M14 30h0M66 56h0M130 132h0"/>
    <path stroke="#fde68a" opacity=".55" stroke-width="4.4" d="M148 100h0"/>
  </g>`,
);

/**
 * Traces leave at y=24, 34 and 112 on both sides and at x=84 above and below. They stop 4 units
 * from a pad's centre, where its ring of radius 3.5 begins.
 */
export const CIRCUIT_SVG = tile(
  140,
  140,
  `<g stroke="#22d3ee" stroke-width="1.2">
    <path opacity=".2" d="M0 24h30l16 16h26M140 24h-22l-12 12v30M0 34h26l14 14v28M140 34h-16l-8 8v46l-22 22H72
      M0 112h28l22-22h22M140 112h-20l-16 16H60l-8-8H34l-6-8M84 0v10l10 10h20l4 4M84 140v-12"/>
    <g opacity=".45">
      <circle cx="76" cy="40" r="3.5"/><circle cx="106" cy="70" r="3.5"/><circle cx="40" cy="80" r="3.5"/>
      <circle cx="68" cy="110" r="3.5"/><circle cx="76" cy="90" r="3.5" fill="#22d3ee"/>
    </g>
  </g>`,
);

/**
 * Radius 59.5 plus half of the 1-unit stroke makes 60, so the large circle touches the edges
 * unclipped.
 */
export const SACRED_SVG = tile(
  120,
  120,
  `<g stroke="#fbbf24" opacity=".22"><circle cx="60" cy="60" r="59.5"/><circle cx="60" cy="60" r="30"/></g>
  <path stroke="#a78bfa" opacity=".22" d="m60 0 60 60-60 60L0 60z"/>
  <path stroke="#22d3ee" opacity=".16" d="M30 30h60v60H30z"/>`,
);

/**
 * Peaks sit on the side edges, so the lines run 30 units past them to keep the joins whole.
 */
export const CHEVRON_SVG = tile(
  60,
  40,
  `<g stroke="#60a5fa">
    <path opacity=".32" stroke-width="1.6" d="m-30 18 30-16 30 16L60 2l30 16"/>
    <path opacity=".16" d="m-30 26 30-16 30 16 30-16 30 16"/>
    <path opacity=".08" d="m-30 34 30-16 30 16 30-16 30 16"/>
  </g>`,
);

/**
 * The two filled triangles overlap in the upper right. Being one path, they are painted once, with
 * no darker patch; the lower left quarter stays empty.
 */
export const DIAMOND_SVG = tile(
  64,
  64,
  `<path stroke="#f472b6" opacity=".22" d="m32 0 32 32-32 32L0 32z"/>
  <path stroke="#38bdf8" opacity=".22" d="m32 16 16 16-16 16-16-16z"/>
  <path fill="#38bdf8" opacity=".1" d="M32 16v32l16-16zM16 32h32L32 16z"/>`,
);

export const MATRIX_SVG = tile(
  90,
  120,
  `<g stroke="#4ade80" stroke-width="2" stroke-linecap="round">
    <path opacity=".1" stroke-dasharray="2 6 7 5" d="M12 4v36M44 50v38M74 14v26M28 84v30M60 92v20"/>
    <path opacity=".28" stroke-dasharray="8 5 3 5" d="M12 44v18M44 92v16M74 46v28"/>
    <path stroke="#bbf7d0" opacity=".55" stroke-width="3" d="M12 68h0M44 114h0M74 81h0"/>
  </g>`,
);

/**
 * The white arcs are glints, roughly concentric with the two larger bubbles and 5 to 6 units
 * inside their rims.
 */
export const BUBBLE_SVG = tile(
  130,
  130,
  `<g fill-opacity=".18" opacity=".3">
    <circle cx="38" cy="40" r="25" stroke="#38bdf8" fill="#38bdf8"/>
    <circle cx="98" cy="94" r="17" stroke="#f472b6" fill="#f472b6"/>
    <circle cx="102" cy="26" r="8" stroke="#a78bfa" fill="#a78bfa"/>
    <circle cx="34" cy="106" r="5" stroke="#5eead4" fill="#5eead4"/>
  </g>
  <path stroke="#fff" opacity=".28" stroke-width="1.6" stroke-linecap="round" d="M20 35a19 19 0 0 1 12-13M86 91a12 12 0 0 1 8-8"/>`,
);

/**
 * Sweep flag 0 makes the arcs hang down. The second row is shifted by half a scale, so the first
 * row's lowest point, 30,30, falls where two of its scales meet.
 */
export const SCALES_SVG = tile(
  60,
  60,
  `<g stroke="#818cf8">
    <path opacity=".3" d="M0 0a30 30 0 0 0 60 0M-30 30a30 30 0 0 0 60 0 30 30 0 0 0 60 0"/>
    <path opacity=".07" stroke-width="6" d="M4 0a26 26 0 0 0 52 0M-26 30a26 26 0 0 0 52 0M34 30a26 26 0 0 0 52 0"/>
  </g>`,
);

/**
 * All four facets and the lines share the corner 78,36; move it in every path together.
 */
export const PRISM_SVG = tile(
  120,
  104,
  `<path fill="#38bdf8" opacity=".1" d="M0 0h120L78 36z"/>
  <path fill="#f472b6" opacity=".1" d="M120 0v104L78 36z"/>
  <path fill="#a78bfa" opacity=".13" d="M0 104h120L78 36z"/>
  <path fill="#34d399" opacity=".04" d="M0 0v104l78-68z"/>
  <path stroke="#e0f2fe" opacity=".1" d="m0 0 78 36 42-36M0 104l78-68 42 68"/>`,
);

export const ISO_SVG = tile(
  80,
  92,
  `<path fill="#60a5fa" opacity=".12" d="m40 10 31 18-31 18L9 28z"/>
  <path fill="#60a5fa" opacity=".05" d="m9 28 31 18v36L9 64z"/>
  <path stroke="#60a5fa" opacity=".24" d="m40 10 31 18v36L40 82 9 64V28zM9 28l31 18 31-18M40 46v36"/>`,
);

/**
 * A quadratic arc rises half as far as its control point: 42 gives 21, so the curves stay within
 * y=3 to 45.
 */
export const WAVE_EQ_SVG = tile(
  160,
  48,
  `<path stroke="#e879f9" opacity=".3" d="M0 24h12q5-8 10 0t10 0q6-24 12 0t12 0q7-42 14 0t14 0q6-28 12 0t12 0q5-12 10 0t10 0h32"/>
  <path stroke="#38bdf8" opacity=".22" d="M0 24h12q5 8 10 0t10 0q6 24 12 0t12 0q7 42 14 0t14 0q6 28 12 0t12 0q5 12 10 0t10 0h32"/>`,
);

/**
 * Half-unit centres make the 1-unit strokes cover whole units, 36 to 37.
 */
export const CROSSHAIR_SVG = tile(
  72,
  72,
  `<path stroke="#5eead4" opacity=".36" d="M36.5 28v6m0 5v6M28 36.5h6m5 0h6"/>
  <circle cx="2" cy="2" r="1.3" fill="#fbbf24" opacity=".45"/>`,
);

export const TERRAZZO_SVG = tile(
  120,
  120,
  `<g opacity=".26">
    <path fill="#f472b6" d="m12 16 20-6-6 19z"/><path fill="#38bdf8" d="m72 8 14 9-15 5z"/>
    <path fill="#fbbf24" d="m50 48 17 10-21 9z"/><path fill="#34d399" d="m100 50 11-4-2 17z"/>
    <path fill="#a78bfa" d="m14 82 15 8-13 14z"/><path fill="#f87171" d="m74 104 12-15 8 19z"/>
  </g>`,
);

/**
 * The petal is drawn around 0,0 so that it scales and turns in place before translate moves it.
 */
export const SAKURA_SVG = tile(
  130,
  130,
  `<defs><path id="p" d="M0 11C-9 4-8-7-3-11l3 4 3-4C8-7 9 4 0 11"/></defs>
  <g fill="#f9a8d4">
    <use href="#p" opacity=".22" transform="translate(28 30)rotate(-35)"/>
    <use href="#p" opacity=".14" transform="translate(98 56)rotate(70)scale(.8)"/>
    <use href="#p" opacity=".2" transform="translate(54 104)rotate(160)scale(.55 .7)"/>
    <circle cx="76" cy="16" r="1.3" opacity=".4"/><circle cx="114" cy="110" r="1.8" opacity=".22"/>
  </g>`,
);

/**
 * The same bolt is drawn twice, a wide faint glow under a thin line; edit both together. The side
 * branch starts at its vertex 49,41.
 */
export const LIGHTNING_SVG = tile(
  140,
  140,
  `<g stroke="#38bdf8" stroke-linecap="round" stroke-linejoin="round">
    <path opacity=".06" stroke-width="7" d="M52 8 34 38l15 3-20 28 10 2-13 22"/>
    <path opacity=".4" stroke-width="1.3" d="M52 8 34 38l15 3-20 28 10 2-13 22"/>
    <path opacity=".2" d="m112 70-12 22 11 2-15 22 7 2-7 14M49 41l9 14-3 9"/>
  </g>`,
);

/**
 * The sector spans 45 degrees of the outer ring: 66 × 0.707 = 46.7 across, and 66 - 46.7 = 19.3
 * down.
 */
export const RADAR_SVG = tile(
  150,
  150,
  `<g stroke="#2dd4bf">
    <g opacity=".2"><circle cx="75" cy="75" r="22"/><circle cx="75" cy="75" r="44"/><circle cx="75" cy="75" r="66"/></g>
    <path opacity=".12" d="M75 0v150M0 75h150"/>
  </g>
  <path fill="#2dd4bf" opacity=".09" d="M75 75V9a66 66 0 0 1 46.7 19.3z"/>
  <circle cx="96" cy="28" r="2" fill="#5eead4" opacity=".55"/>`,
);
