/*
 * Measures on screenshots whether the text colours of each theme stand out from what lies behind
 * them. The grounds are laid side by side as strips, a theme is put on the page, the strips are
 * photographed, and each text colour is compared with the darkest and the brightest tone of its
 * strip. Only the place in GROUNDS ties a strip's pixels to its colours, so the stage must keep
 * the order of that list.
 */
import '../../widgets/look/scale.css';
import '../../widgets/look/ground.css';
import './themes.css';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { APP_THEMES, type AppThemeId } from './appThemes';
import { applyThemeAttributes } from './themeStore';
import { loadThemeStyles } from './themeStyles';

const TEXTS = ['text-primary', 'text-soft', 'text-muted', 'text-dim'];

/** Each ground of a text, painted as components paint it, with the colours that stand on it. */
const GROUNDS: [name: string, background: string, colors: string[]][] = [
  ['the conversation', 'none', ['text-primary', 'text-soft', 'text-muted', 'accent']],
  ['the body', 'var(--qel-bg-body)', [...TEXTS, 'accent', 'accent-light', 'danger']],
  ['bars', 'var(--qel-bg-nav)', [...TEXTS, 'accent', 'warn']],
  ['the tab bar', 'var(--qel-bg-surface)', [...TEXTS, 'call']],
  ['fields', 'var(--qel-bg-input)', TEXTS],
  ['sheets', 'var(--qel-surface-base)', [...TEXTS, 'accent', 'accent-light', 'danger']],
  ['cards', 'var(--qel-surface-card)', [...TEXTS, 'accent-light', 'danger']],
  ['raised pieces', 'var(--qel-surface-elevated)', TEXTS],
  ['errors', 'linear-gradient(var(--qel-danger-surface) 0 0), var(--qel-surface-base)', ['danger']],
  [
    'incoming messages',
    'var(--qel-bubble-in-fill), var(--qel-bubble-in-surface)',
    ['bubble-in-text', 'text-muted', 'bubble-in-meta', 'bubble-in-accent'],
  ],
  [
    'incoming messages before a white picture',
    'linear-gradient(var(--qel-bubble-in-surface) 0 0), #fff',
    ['bubble-in-text', 'text-muted', 'bubble-in-meta', 'bubble-in-accent'],
  ],
  [
    'own messages',
    'var(--qel-bubble-out-fill), var(--qel-bubble-out-surface)',
    ['bubble-out-text', 'bubble-out-muted', 'bubble-out-meta', 'bubble-out-accent'],
  ],
  [
    'quotes in own messages',
    'linear-gradient(var(--qel-bubble-out-well) 0 0), var(--qel-bubble-out-fill), var(--qel-bubble-out-surface)',
    ['bubble-out-text', 'bubble-out-muted', 'bubble-out-accent'],
  ],
  ['own messages without their gradient', 'var(--qel-bubble-out-surface)', ['bubble-out-text', 'bubble-out-meta']],
  ['main buttons', 'var(--qel-accent-fill), var(--qel-accent)', ['accent-contrast']],
  ['counts', 'var(--qel-accent)', ['accent-contrast']],
  ['found words', 'var(--qel-warn)', ['surface-deep']],
];
/**
 * The size of one strip in CSS pixels: 17 grounds of 72 make a viewport 1224 wide.
 */
const WIDTH = 72;
const HEIGHT = 400;

const stage = document.createElement('div');

beforeAll(async () => {
  // The strips fill the viewport exactly, so a strip's place in the picture follows from its index
  // alone.
  await page.viewport(WIDTH * GROUNDS.length, HEIGHT);
  stage.style.cssText = 'position: fixed; inset: 0; display: flex;';
  for (const [, background] of GROUNDS) {
    const ground = document.createElement('div');
    ground.style.cssText = `position: relative; width: ${WIDTH}px; height: ${HEIGHT}px; overflow: hidden;`;
    // The pattern lies under the painted ground, so a translucent background is measured with the
    // pattern showing through, and "none" leaves it bare.
    ground.innerHTML = `<div class="qel-chat-pattern-layer"></div><div style="position: absolute; inset: 0; background: ${background}"></div>`;
    ground.dataset.qelHasChatBg = String(background.endsWith('#fff'));
    stage.append(ground);
  }
  document.body.append(stage);
});
afterAll(() => stage.remove());

/**
 * Takes channels from 0 to 255 and gives 0 for black up to 1 for white; grey 128 gives about
 * 0.216. The divisor 3294.6 is 255 × 12.92, which saves scaling the channel first.
 */
function luminance([red, green, blue]: Iterable<number>): number {
  const linear = (value = 0) => (value <= 10 ? value / 3294.6 : ((value / 255 + 0.055) / 1.055) ** 2.4);
  return 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue);
}

/** The darkest and the brightest tone of every ground as the screen shows it; hair lines and sparks don't count. */
async function measureGrounds(): Promise<[darkest: number, brightest: number][]> {
  const shot = await page.screenshot({ save: false });
  const picture = await createImageBitmap(await (await fetch(`data:image/png;base64,${shot}`)).blob());
  const canvas = new OffscreenCanvas(picture.width, picture.height).getContext('2d');
  if (!canvas) throw new Error('No canvas');
  canvas.drawImage(picture, 0, 0);
  // The screen may have several pixels to a CSS pixel. At a ratio of 2 the picture is 2448 wide,
  // the scale is 2, and the strip at index 3 begins at pixel 432.
  const scale = picture.width / (WIDTH * GROUNDS.length);

  return GROUNDS.map((_, place) => {
    const { data } = canvas.getImageData(place * WIDTH * scale, 0, WIDTH * scale, HEIGHT * scale);
    const tones: number[] = [];
    // A pixel takes four bytes, so this samples every seventh one and leaves out its alpha.
    for (let at = 0; at < data.length; at += 4 * 7) tones.push(luminance(data.subarray(at, at + 3)));
    tones.sort((a, b) => a - b);
    // One percent is cut off at either end, which drops thin lines and sparks. At scale 1 a strip
    // gives 4115 samples, so the tones at 41 and 4073 are returned.
    const one = Math.floor(tones.length / 100);
    return [tones[one] ?? 0, tones[tones.length - 1 - one] ?? 1];
  });
}

/**
 * Lets the browser resolve the variable to numbers. It reads the theme now on the page, so show()
 * has to come first.
 */
function colorOf(name: string): number {
  stage.style.color = `var(--qel-${name})`;
  return luminance((getComputedStyle(stage).color.match(/[\d.]+/g) ?? []).map(Number));
}

async function show(theme: AppThemeId) {
  // With the styles already there, applyThemeAttributes marks the page within its call and not at
  // some later time.
  await loadThemeStyles(theme);
  applyThemeAttributes(theme);
  const pattern = getComputedStyle(document.documentElement).getPropertyValue('--qel-chat-pattern');
  const address = pattern.match(/url\(("?)(.*?)\1\)/)?.[2];
  // A pattern that is still being decoded could be missing from the screenshot.
  if (address) await Object.assign(new Image(), { src: address }).decode();
}

it.each(APP_THEMES.map(({ id }) => id))('%s: every text can be read', async (theme) => {
  await show(theme);
  const tones = await measureGrounds();

  const weak = GROUNDS.flatMap(([ground, , colors], place) =>
    colors.flatMap((color) => {
      const text = colorOf(color);
      // The ratio runs from 1 to 21. White on a tone of 0.216 gives 1.05 / 0.266, about 3.95, and
      // is reported as weak. Light text suffers most from the brightest tone and dark text from
      // the darkest, hence both.
      const contrasts = (tones[place] ?? []).map(
        (tone) => (Math.max(text, tone) + 0.05) / (Math.min(text, tone) + 0.05),
      );
      const worst = Math.min(...contrasts);
      return worst < 4.5 ? [`${color} on ${ground}: ${worst.toFixed(2)}`] : [];
    }),
  );
  // The weak pairs are gathered first, so one failure names them all with their ratios.
  expect(weak, weak.join('; ')).toEqual([]);
});
