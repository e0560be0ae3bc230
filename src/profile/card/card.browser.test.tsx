/*
 * Browser tests that render the card through SampleCard and check what a visitor or owner gets:
 * measured boxes, visible text, callback arguments and canvas pixels. The helpers query the whole
 * document, so the cleanup after each test is what keeps one card from being found in the next.
 * Sizes rest on the imported styles and on a default card width of 408 px. The last group runs
 * twice, with and without a global ImageDecoder, and compares GIF canvases while they play.
 */
import '../../widgets/look/scale.css';
import '../../widgets/look/ground.css';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { cleanup, render } from 'vitest-browser-react';
import { readPixels } from '../gif/testing/browserFrames';
import { buildGif } from '../gif/testing/buildGif';
import { sliceImageToPanoramaFiles } from '../panorama/slicePanorama';
import { PANORAMA_CUT_PRESETS } from '../presets/panoramaCuts';
import { STATUS_FONTS } from '../presets/status';
import { blockOf } from '../style/testing/samples';
import { SampleCard, type SampleCardProps, samplePictures, uploadSample } from './testing/SampleCard';

const pictures = samplePictures(27);
/**
 * The defaults turn a possibly undefined array element into a plain string for the type checker.
 */
const [A = '', B = ''] = pictures;

const all = <Found extends HTMLElement>(selector: string) => [...document.querySelectorAll<Found>(selector)];
/**
 * Throws instead of returning undefined, so a wrong selector fails with its own text and not as a
 * null error later on.
 */
function one(selector: string): HTMLElement {
  const [found] = all(selector);
  if (!found) throw new Error(`Nothing matches ${selector}`);
  return found;
}
const cell = (slot: number) => one(`[data-qel-gallery-slot="${slot}"]`);
const box = (element: Element) => element.getBoundingClientRect();
/**
 * The 408 px leave 360 px for the gallery, on which the sizes below are based. The props come
 * after the width, so a test can still set its own.
 */
const show = (props: SampleCardProps) => render(<SampleCard width={408} {...props} />);
/**
 * The spread comes last: a `user` or `look` inside `props` would replace the one built here as a
 * whole, not merge with it.
 */
const showGallery = (profileMedia: string[], look = {}, props: SampleCardProps = {}) =>
  show({ user: { profileMedia }, look, ...props });

beforeEach(() => page.viewport(600, 900));
// Cards unmount while the stubbed globals are still in place; only then do the real ones return.
afterEach(async () => {
  await cleanup();
  vi.unstubAllGlobals();
});

describe('the card', () => {
  // The first two rows differ only in `editable`: one's own card names itself only while it can be
  // edited, and otherwise shows the presence like any other. The last row has neither `online` nor
  // `lastSeen`, which leaves the general text.
  it.each<[SampleCardProps, string]>([
    [{ isOwnProfile: true, user: { online: true } }, 'Ваш профиль в QEL'],
    [{ isOwnProfile: true, editable: false, user: { online: true } }, 'В сети'],
    [{ user: { lastSeen: Date.now() - 5 * 60_000 } }, 'мин'],
    [{}, 'Пользователь QEL'],
  ])('tells the presence: %j', async (props, presence) => {
    await show(props);
    expect(one('article').textContent).toContain(presence);
  });

  it('keeps an overlong status to a few lines', async () => {
    // 900 letters without a space offer no ordinary place to break a line, so the limit must hold
    // for a single endless word too.
    await show({ user: { statusText: 'Ш'.repeat(900) } });
    expect(box(one('[data-qel-status]')).height).toBeLessThan(150);
  });

  it('ends after its content, unless a picture lies behind it', async () => {
    await show({ tall: true });
    expect(box(one('article')).height).toBeLessThan(500);
    // Without this, the first card would stay in the document and `one('article')` would measure
    // it again.
    await cleanup();
    await show({ tall: true, user: { bgUrl: A } });
    expect(box(one('article')).height).toBeGreaterThan(600);
  });

  it('shows empty drafts instead of the stored values', async () => {
    const user = { statusText: 'В пути', profileMedia: [A] };
    // An empty string and an empty list are values here, and only undefined falls back to the
    // user's data. A fallback that tests for falsy values would bring the stored name and status
    // back.
    await show({ user, previewDisplayName: '', previewStatusText: '', previewMedia: [] });
    expect(one('h2').textContent).toBe('');
    expect(all('[data-qel-status], [data-qel-profile-gallery]')).toEqual([]);
  });

  it.each([
    ['top', ['gallery', 'status', 'actions']],
    ['middle', ['status', 'gallery', 'actions']],
    ['bottom', ['status', 'actions', 'gallery']],
  ])('puts the gallery at the %s', async (galleryPlacement, order) => {
    await show({ user: { statusText: 'В пути', profileMedia: [A] }, look: { galleryPlacement }, children: <hr /> });
    const parts = { gallery: '[data-qel-profile-gallery]', status: '[data-qel-status]', actions: 'hr' };
    // Sorts the parts by the top edge they have on screen, so the test also holds if CSS and not
    // the markup sets the order. The `hr` passed as a child stands for the caller's actions.
    const fromTop = Object.entries(parts).sort(([, a], [, b]) => box(one(a)).top - box(one(b)).top);
    expect(fromTop.map(([name]) => name)).toEqual(order);
  });

  it('loads nothing from foreign addresses, but lets the owner delete them', async () => {
    const foreign = 'http://127.0.0.1:9/spy.gif';
    const user = { avatarUrl: foreign, bannerUrl: foreign, bgUrl: foreign, profileMedia: [foreign, foreign] };
    const screen = await show({ user, look: { customBgFit: 'repeat' } });
    // Searching the whole markup covers inline styles as well as image sources. For a visitor, a
    // gallery with nothing but foreign entries is left out completely.
    expect(one('article').outerHTML).not.toMatch(/spy|data-qel-profile-gallery/);

    const onDelete = vi.fn();
    // The owner still gets a tile for each entry, with an icon in place of the picture, because
    // otherwise there would be nothing to press for deletion. The callback receives the stored
    // address, not the loadable one.
    await screen.rerender(<SampleCard user={user} editable onDeleteGalleryMedia={onDelete} />);
    expect(one('article').outerHTML).not.toMatch(/spy|<canvas/);
    await page.getByTitle('Удалить фото').first().click();
    expect(onDelete).toHaveBeenCalledWith(foreign);
  });

  it.each(['left', 'center', 'right'])('keeps every control within reach at 288 px, avatar %s', async (position) => {
    // The longest case for the layout: both names are single words of wide letters, which cannot
    // wrap at a space.
    const user = { avatarUrl: A, bannerUrl: A, bgUrl: B, displayName: 'Ш'.repeat(64), username: 'w'.repeat(32) };
    const pressed: string[] = [];
    // Pairs each callback with the title of its control. The order matters, since the clicks
    // follow it and the recorded names are compared with it.
    const controls = Object.entries({
      onPickAvatar: 'Сменить аватарку (Фото или GIF)',
      onAvatarClick: 'Открыть фото профиля',
      onPickBanner: 'Загрузить шапку 16:9 (Фото или GIF)',
      onClearBanner: 'Убрать картинку шапки',
      onPickBg: 'Загрузить свой фон профиля (Фото или GIF)',
      onClearBg: 'Удалить свой фон',
      onCopyUsername: 'Скопировать @username',
    });
    const callbacks = Object.fromEntries(controls.map(([name]) => [name, () => pressed.push(name)]));
    await show({ user, look: { avatarPosition: position }, width: 288, compact: true, editable: true, ...callbacks });
    for (const [, title] of controls) await page.getByTitle(title).click();
    // Each click must have reached its own callback, exactly once. A control covered by another
    // would fail to be clicked or record the wrong name.
    expect(pressed).toEqual(controls.map(([name]) => name));
    // A larger scroll width would mean that something sticks out sideways.
    expect(one('article').scrollWidth).toBe(288);
  });

  it('brings Cyrillic and Latin letters for the fonts that only a status uses', async () => {
    for (const { style } of STATUS_FONTS.filter(({ id }) => ['script', 'hand', 'editorial-italic'].includes(id))) {
      const font = `${'fontStyle' in style ? style.fontStyle : ''} ${style.fontWeight} 13px ${style.fontFamily}`;
      // The sample text has one Cyrillic and one Latin letter. Two loaded faces mean that each
      // alphabet has its own; a family lacking one of them would give fewer.
      expect(await document.fonts.load(font, 'Яz')).toHaveLength(2);
    }
  });
});

describe('the gallery', () => {
  // The gallery is 360 px wide, and has no gaps here.
  it.each([
    ['featured', 3, 0, {}, [240, 300]],
    ['featured-bottom', 7, 4, {}, [240, 300]],
    ['featured-bottom', 7, 6, {}, [360, 202.5]],
    ['featured-bottom', 6, 5, {}, [120, 150]],
    ['bento', 4, 1, {}, [120, 150]],
    ['masonry-tall', 9, 8, {}, [360, 225]],
    ['triptych', 3, 0, {}, [180, 270]],
    ['grid-3', 3, 0, { galleryTileAspects: ['3/2'] }, [120, 80]],
    ['grid-3', 3, 0, { galleryTileAspects: ['1/99999'] }, [120, 2400]],
    ['grid-2', 3, 0, { galleryTileSpans: ['3x1'] }, [360, 120]],
    ['grid-1', 2, 0, { galleryTileSpans: ['2x1'] }, [360, 180]],
    ['strip', 4, 0, { galleryTileSpans: ['2x2'] }, [132, 165]],
    ['grid-3', 2, 0, { galleryTileSpans: ['3x1'], galleryBlocks: [blockOf('a', '2x1', [0, 1])] }, [360, 360]],
    ['grid-3', 2, 0, { galleryTileSpans: ['2x2'], galleryBlocks: [blockOf('a', '1x2', [0, 1])] }, [360, 360]],
  ])('%s with %i tiles: the size of tile %i, given %j', async (galleryLayout, count, slot, look, size) => {
    // With three equal columns, one is 120 px wide. A ratio of 3/2 then gives 80 px of height,
    // while 1/99999 stops at 2400 px, which is 1:20. In `featured-bottom` the large tile depends
    // on the count: with seven tiles slot 6 fills the row at 16:9, 360 by 202.5, but with six
    // tiles slot 5 stays at 120 by 150.
    await showGallery(pictures.slice(0, count), { galleryLayout, galleryGap: 'none', ...look });
    // With 0 digits `closeTo` accepts a difference below half a pixel, which absorbs fractional
    // layout.
    expect([box(cell(slot)).width, box(cell(slot)).height]).toEqual(size.map((side) => expect.closeTo(side, 0)));
  });

  it.each([
    ['3x1', [0, 1, 2]],
    ['1x2', [0, 1]],
  ] as const)('a %s block and a column beside it fill the row and are equally high', async (cut, slots) => {
    // With the `1x2` cut, slot 2 belongs to no block and goes to the grid below together with slot
    // 6.
    const galleryBlocks = [blockOf('a', cut, [...slots]), blockOf('b', '1x3', [3, 4, 5], 'beside')];
    await showGallery(pictures.slice(0, 7), { galleryGap: 'none', galleryBlocks });
    const [a, b] = [box(one('[data-qel-gallery-block="a"]')), box(one('[data-qel-gallery-block="b"]'))];
    // The blocks stay 6 px apart although the gap is `none`, together span the full 360 px, and
    // have the same height.
    expect([b.left - a.right, b.right - a.left, b.height]).toEqual([6, 360, a.height].map((n) => expect.closeTo(n, 0)));
    // Tiles within one block do touch, side by side for `3x1` and one above the other for `1x2`.
    // The comparison is exact, since even a fraction of a pixel could show as a seam.
    expect(box(cell(1)).left === box(cell(0)).right || box(cell(1)).top === box(cell(0)).bottom).toBe(true);
    expect(box(cell(6)).top).toBeGreaterThan(a.bottom);
  });

  it('the pieces of a panorama meet, though they were cut at whole pixels', async () => {
    // Neighbouring pieces differ by one pixel in width. At 180 px wide, these ratios give heights
    // of about 168.9 and 168.5 px, so without a correction the second column would leave a thin
    // gap between its tiles.
    const galleryTileAspects = ['533/500', '534/500', '533/500', '534/500'];
    const galleryBlocks = [blockOf('a', '2x1', [0, 1, 2, 3])];
    await showGallery(pictures.slice(0, 4), { galleryGap: 'none', galleryBlocks, galleryTileAspects });
    for (const slot of [0, 1]) expect(box(cell(slot)).bottom).toBe(box(cell(slot + 2)).top);
  });

  it('a tile keeps its slot, caption and badge when the gaps close', async () => {
    const onGalleryClick = vi.fn();
    const look = { galleryTileCaptions: ['', 'Пусто', 'Маяк'], galleryTileBadges: ['none', 'moon', 'fire'] };
    await showGallery([A, '', B], { ...look, galleryLayout: 'strip' }, { onGalleryClick });
    // Slot 1 is empty and the strip drops it, along with its caption and moon. Slot 2 moves up on
    // screen but keeps the caption and badge stored under index 2.
    expect(all('[data-qel-gallery-slot]').map(({ textContent }) => textContent)).toEqual(['', 'Маяк🔥']);
    await page.getByRole('button', { name: 'Маяк' }).click();
    // The callback gets slot 2, not the tile's position 1.
    expect(onGalleryClick.mock.calls).toEqual([[cell(2).querySelector('img')?.src, 2]]);
  });

  it('the owner adds and deletes; not while an upload runs, and not beyond 27', async () => {
    const [onAddGalleryMedia, onDeleteGalleryMedia, onGalleryClick] = [vi.fn(), vi.fn(), vi.fn()];
    const props = { editable: true, onAddGalleryMedia, onDeleteGalleryMedia, onGalleryClick };
    const screen = await showGallery(['', A], {}, props);
    // The counter counts pictures and not slots: two slots, one of them empty, make 1.
    expect(one('header').textContent).toContain('1/27');
    await page.getByTitle('Добавить фото / GIF в ячейку #1').getByText('Фото / GIF').click();
    await page.getByText('Добавить фото / GIF').click();
    await page.getByTitle('Удалить фото').click();
    // The cell passes its slot, while the button in the header passes no argument at all, not even
    // the click event, which would be taken for a slot.
    expect(onAddGalleryMedia.mock.calls).toEqual([[0], []]);
    // Deleting must not also open the picture.
    expect([onDeleteGalleryMedia.mock.calls, onGalleryClick.mock.calls]).toEqual([[[A]], []]);

    await screen.rerender(<SampleCard {...props} uploadingGallery />);
    // Seven are the six cells that an empty gallery offers plus the button in the header.
    expect(all('section button:disabled')).toHaveLength(7);
    await screen.rerender(<SampleCard {...props} previewMedia={pictures} />);
    expect(one('section').outerHTML).not.toContain('Добавить');
  });
});

// Stubbing the global with undefined makes the code under test take its own decoder, so both ways
// must pass the same tests.
describe.each([
  ["the browser's decoder", ImageDecoder],
  ['our own decoder', undefined],
])('with %s', (_, decoder) => {
  // Four frames of 40 ms each make a loop of 160 ms. Each frame has its own colour, by which the
  // tests tell them apart.
  const frames = [0, 1, 2, 3].map((pixels) => ({ pixels, control: { delayCs: 4 } }));
  const film = new File([buildGif({ width: 300, height: 100, loopCount: 0, frames })], 'a.gif', { type: 'image/gif' });
  const synced = () => all('canvas').map(({ dataset }) => dataset.qelGifSynced);
  // The layers come in document order, the picture before the canvas, so `0, 1` means that the
  // canvas covers for a hidden picture.
  const opacities = (slot: number) =>
    [...cell(slot).querySelectorAll('img, canvas')].map((layer) => getComputedStyle(layer).opacity);

  // `void` drops the result, because Vitest treats a function returned from this hook as a
  // teardown.
  beforeEach(() => void vi.stubGlobal('ImageDecoder', decoder));

  it('the tiles cut from a GIF show the same frame at every moment', async () => {
    const { files, recommendedAspects } = await sliceImageToPanoramaFiles(film, PANORAMA_CUT_PRESETS[0]);
    await showGallery(files.map(uploadSample), {
      galleryBlocks: [blockOf('a', '3x1', [0, 1, 2])],
      galleryTileAspects: recommendedAspects,
    });
    // Decoding is asynchronous, so the state is polled until all three canvases have taken over.
    await expect.poll(synced).toEqual(['true', 'true', 'true']);
    expect(opacities(0)).toEqual(['0', '1']);

    const seen = new Set<string | undefined>();
    // Runs until every frame has been seen and at least 30 refreshes have passed, about half a
    // second at 60 Hz or three loops. If a frame never appears, the test ends by its timeout.
    for (let refreshes = 0; seen.size < frames.length || refreshes < 30; refreshes += 1) {
      await new Promise(requestAnimationFrame);
      // All canvases are read within one animation callback, so no refresh can come between the
      // readings and make equal tiles look different.
      const [colour, ...others] = all<HTMLCanvasElement>('canvas').map((canvas) => readPixels(canvas, 1, 1).join());
      expect(others).toEqual([colour, colour]);
      seen.add(colour);
    }
  });

  it('a GIF that its group cannot play stays a picture, and a lone one gets no canvas', async () => {
    // A GIF with a single frame has nothing to play, so the group must leave it out without
    // stopping its two neighbours.
    const still = new Blob([buildGif({ width: 2, height: 2, frames: [{ pixels: 0 }] })], { type: 'image/gif' });
    const profileMedia = [film, still, film].map(uploadSample);
    const screen = await showGallery(profileMedia);
    await expect.poll(synced).toEqual(['true', 'false', 'true']);
    expect(opacities(1)).toEqual(['1', '0']);

    // With one GIF there is nothing to keep in step: the tile has just its picture layer, and the
    // browser plays it.
    await screen.rerender(<SampleCard previewMedia={profileMedia.slice(0, 1)} />);
    expect(opacities(0)).toEqual(['1']);
  });
});
