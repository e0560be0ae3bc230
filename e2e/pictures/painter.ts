/*
 * Turns markup into WebP blobs by loading it into a browser page and capturing that page over the
 * DevTools protocol, which needs Chromium. Badges and landscapes are markup too and end in the
 * same `paint`. A landscape is an SVG string computed from its name and size without chance, so
 * the same request gives the same drawing. The painter has one page, which each call resizes and
 * overwrites: wait for one picture before asking for the next.
 */
import type { Page } from 'playwright';

interface Size {
  width: number;
  height: number;
}

/** All colours from the top down: of the sky, then of the hills from the far ones to the near. */
const LANDSCAPES = {
  day: ['#2f86cf', '#8cc9ee', '#e9f6fb', '#a9cdd0', '#17545a'],
  evening: ['#d9622b', '#f59e4c', '#ffe0a3', '#e0a070', '#6b2a1f'],
  night: ['#0b1b4d', '#155a86', '#4fb3b5', '#2e8390', '#06183a'],
  lilac: ['#7d7fd6', '#c3a8e6', '#fbe3ee', '#c3b2da', '#3d3a7c'],
  spring: ['#2f9a78', '#93d3a4', '#f1f7cf', '#a5cf9c', '#0f4a3a'],
  sunset: ['#33276b', '#d3557f', '#ffc48f', '#b98499', '#281a4f'],
} as const;
type LandscapeName = keyof typeof LANDSCAPES;
export const LANDSCAPE_NAMES = Object.keys(LANDSCAPES) as LandscapeName[];
const STARRY: LandscapeName[] = ['night', 'sunset'];

export type Painter = Awaited<ReturnType<typeof createPainter>>;

/** Paints WebP pictures with an empty page. */
export async function createPainter(page: Page) {
  const inspector = await page.context().newCDPSession(page);
  // Without this the capture would have the browser's white page behind the markup.
  await inspector.send('Emulation.setDefaultBackgroundColorOverride', { color: { r: 0, g: 0, b: 0, a: 0 } });

  /** What the markup leaves free stays transparent. */
  async function paint(markup: string, size: Size, quality = 90): Promise<Blob> {
    // The viewport is the picture: it sets the size of the capture and what `100vh` in the markup
    // means.
    await page.setViewportSize(size);
    await page.setContent(`<!doctype html><style>body { margin: 0 } svg { display: block }</style>${markup}`);
    const { data } = await inspector.send('Page.captureScreenshot', { format: 'webp', quality });
    return new Blob([Buffer.from(data, 'base64')], { type: 'image/webp' });
  }

  return {
    paint,
    /** For an avatar: an emoji on a soft gradient. */
    badge(emoji: string, from: string, to: string): Promise<Blob> {
      const style = `display: grid; place-items: center; height: 100vh; font-size: 56vh; line-height: 1;
        background: linear-gradient(135deg, ${from}, ${to})`;
      return paint(`<div style="${style}">${emoji}</div>`, { width: 256, height: 256 });
    },
    landscape: (name: LandscapeName, size: Size) => paint(drawLandscape(name, size), size),
  };
}

const repeat = (count: number, draw: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => draw(index)).join('');

/** From 0 to 1. Spreads any number of things evenly, without a pattern to the eye. */
const spread = (index: number, step = 0.618) => (index * step) % 1;

const SHORE = 0.64;
/**
 * `x` is a share of the width, `y` and `radius` are shares of the height.
 */
const SUN = { x: 0.62, y: 0.3, radius: 0.055 };

/** Hills and a low sun above a lake that mirrors them, between spruces. The picture is 1 high. */
function drawLandscape(name: LandscapeName, size: Size): string {
  const [zenith, sky, horizon, far, near] = LANDSCAPES[name];
  const width = size.width / size.height;
  const sunX = SUN.x * width;

  const stars = repeat(STARRY.includes(name) ? 70 : 0, (index) => {
    // The power of 1.5 draws the stars towards the top: a spread of 0.25 gives 0.4 × 0.125 = 0.05,
    // and none gets below 0.4.
    const y = 0.4 * spread(index, 0.755) ** 1.5;
    return `<circle cx="${width * spread(index)}" cy="${y}" r="${0.001 + 0.001 * spread(index, 0.57)}" opacity="0.7"/>`;
  });
  const hills = repeat(4, (row) => {
    // Rows run from far and high to near and low, so later paths cover the feet of earlier ones.
    // Row 3 has its middle at 0.065 and the waves take at most 0.045, so the hills stay above the
    // shore.
    const heightAt = (x: number) =>
      0.26 - 0.065 * row + 0.03 * Math.sin(5 * x + 2.3 * row) + 0.015 * Math.sin(13 * x + 4 * row);
    // 160 steps need 161 points to reach the right edge.
    const line = repeat(161, (step) => `L${(step * width) / 160} ${SHORE - heightAt((step * width) / 160)}`);
    const color = `color-mix(in oklab, ${far}, ${near} ${30 * row}%)`;
    return `<path d="M0 ${SHORE}${line}V${SHORE}" style="fill: ${color}"/>`;
  });
  const glints = repeat(16, (index) => {
    const length = 0.02 + 0.07 * spread(index);
    const x = sunX - length / 2 + SUN.radius * (spread(index, 0.755) - 0.5);
    return `<rect x="${x}" y="${SHORE + 0.02 + 0.016 * index}" width="${length}" height="0.003" opacity="0.45"/>`;
  });
  const spruces = repeat(14, (index) => {
    const row = Math.floor(index / 2);
    const height = (0.36 - 0.03 * row) * (0.8 + 0.3 * spread(index));
    const x = index % 2 ? width - 0.045 * row : 0.045 * row;
    // Two points at one height, the tip and a notch at half its width, make the saw edge.
    const boughs = [1, 2, 3, 4].flatMap((bough) => [`${0.04 * bough},${bough / 4}`, `${0.02 * bough},${bough / 4}`]);
    // The way back up is the same list reversed, with a minus before x: `0.16,1` becomes
    // `-0.16,1`.
    const outline = ['0,0', ...boughs, ...boughs.toReversed().map((point) => `-${point}`)];
    return `<polygon points="${outline.join(' ')}" transform="translate(${x} ${1 - height}) scale(${height})"/>`;
  });

  // The reflection maps y to 1.28 − y: the shore at 0.64 stays put, the sun at 0.3 comes to 0.98.
  return `<svg viewBox="0 0 ${width} 1" fill="white">
    <linearGradient id="sky" x2="0" y2="1">
      <stop stop-color="${zenith}"/><stop offset="0.5" stop-color="${sky}"/><stop offset="1" stop-color="${horizon}"/>
    </linearGradient>
    <radialGradient id="glow">
      <stop stop-color="#fff8e0" stop-opacity="0.6"/><stop offset="1" stop-color="#fff8e0" stop-opacity="0"/>
    </radialGradient>
    <g id="view">
      <rect width="${width}" height="${SHORE}" fill="url(#sky)"/>
      ${stars}
      <circle cx="${sunX}" cy="${SUN.y}" r="${5 * SUN.radius}" fill="url(#glow)"/>
      <circle cx="${sunX}" cy="${SUN.y}" r="${SUN.radius}" fill="#fff8e0"/>
      ${hills}
    </g>
    <use href="#view" transform="translate(0 ${2 * SHORE}) scale(1 -1)"/>
    <rect y="${SHORE}" width="${width}" height="1" fill="${near}" opacity="0.35"/>
    ${glints}
    <g style="fill: color-mix(in oklab, ${near}, black 45%)">
      ${spruces}
      <ellipse cy="1" rx="0.42" ry="0.09"/><ellipse cx="${width}" cy="1" rx="0.42" ry="0.09"/>
    </g>
  </svg>`;
}
