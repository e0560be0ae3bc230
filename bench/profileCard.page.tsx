import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import '../src/settings/themes/css/ocean.css';
import '../src/widgets/look/scale.css';
import '../src/widgets/look/ground.css';
import { SampleCard, uploadSample } from '../src/profile/card/testing/SampleCard';
import { buildGif, noise } from '../src/profile/gif/testing/buildGif';

const [TILES, SIDE, GIF_FRAMES, REFRESHES, ROUNDS] = [27, 160, 20, 90, 4];
const nextRefresh = requestAnimationFrame.bind(window);
const root = createRoot(document.body.appendChild(document.createElement('div')));

// Grain at 25 frames a second, in tiles as wide as those of a panorama from a GIF of 480 px.
const palette = Array.from({ length: 256 }, (_, index) => index * 0x010101);
const frames = Array.from({ length: GIF_FRAMES }, (_, seed) => ({
  pixels: noise(SIDE * SIDE, 32, seed),
  control: { delayCs: 4 },
}));
const tilesOf = (bytes: BlobPart, type: string) =>
  Array.from({ length: TILES }, () => uploadSample(new Blob([bytes], { type })));
const animated = tilesOf(buildGif({ width: SIDE, height: SIDE, loopCount: 0, palette, frames }), 'image/gif');
const still = tilesOf(buildGif({ width: SIDE, height: SIDE, palette, frames: frames.slice(0, 1) }), '');

/** The speed of the animated card in relation to the still one. The best round of each counts. */
export async function playing(decoder: 'browser' | 'own'): Promise<number> {
  if (decoder === 'own') Object.assign(window, { ImageDecoder: undefined });
  let [animatedBest, stillBest] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (let round = 0; round < ROUNDS; round += 1) {
    await open(still, 0);
    stillBest = Math.min(stillBest, await timeOfRefreshes());
    await open(animated, TILES);
    animatedBest = Math.min(animatedBest, await timeOfRefreshes());
  }
  return stillBest / animatedBest;
}

export async function closed(): Promise<number> {
  await open(animated, TILES);
  flushSync(() => root.render(null));
  let requests = 0;
  window.requestAnimationFrame = (callback) => {
    requests += 1;
    return nextRefresh(callback);
  };
  await timeOfRefreshes();
  return requests;
}

/** The tiles are flat, so that all of them are on the screen at once. */
async function open(profileMedia: string[], syncedCount: number): Promise<void> {
  const look = { galleryGap: 'tight', galleryTileAspects: Array(TILES).fill('4') };
  flushSync(() => root.render(<SampleCard user={{ profileMedia }} look={look} />));
  while (document.querySelectorAll('[data-qel-gif-synced="true"]').length < syncedCount) await new Promise(nextRefresh);
}

/** Frames come at the pace of the screen: what counts is whether some are missed. */
async function timeOfRefreshes(): Promise<number> {
  const start = await new Promise(nextRefresh);
  let end = start;
  for (let refresh = 0; refresh < REFRESHES; refresh += 1) end = await new Promise(nextRefresh);
  return end - start;
}
