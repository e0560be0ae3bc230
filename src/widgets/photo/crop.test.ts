/*
 * Checks the crop arithmetic, where a crop is held in fractions of the turned picture from 0 to 1.
 * Presets, drags and pixel rounding are called with small made-up frames and compared with numbers
 * worked out by hand. The last group makes sure that a turn or mirroring moves the crop and the
 * strokes together, so that both stay on the same part of the photo.
 */
import { describe, expect, it } from 'vitest';
import { applyAspectPreset, cropPixels, dragCrop, findGrip, shownAspect } from './crop';
import { type AspectId, type CropRect, DEFAULT_SNAPSHOT, WHOLE_PICTURE } from './snapshot';
import { mirrorPicture, turnPicture } from './turning';

const rect = (x: number, y: number, w: number, h: number): CropRect => ({ x, y, w, h });
const wide = { width: 1600, height: 900 };
const middle = rect(0.25, 0.25, 0.5, 0.5);

/**
 * Compares side by side with a tolerance, as sums of fractions are rarely exact; the key names the
 * side that failed.
 */
function expectCrop(crop: CropRect, expected: CropRect) {
  for (const key of ['x', 'y', 'w', 'h'] as const) expect(crop[key], key).toBeCloseTo(expected[key], 6);
}

describe('aspect presets', () => {
  // For 1:1 in 1600 by 900 the width kept is 900 / 1600 = 0.5625, and (1 - 0.5625) / 2 = 0.21875
  // is left on either side. Each row starts from the middle crop, which the preset has to replace,
  // not shrink further.
  it.each<[AspectId, { width: number; height: number }, CropRect]>([
    ['1:1', wide, rect(0.21875, 0, 0.5625, 1)],
    ['1:1', { width: 900, height: 1600 }, rect(0, 0.21875, 1, 0.5625)],
    ['16:9', wide, WHOLE_PICTURE],
    ['free', wide, WHOLE_PICTURE],
  ])('%s keeps the largest part in the middle of %o', (aspect, frame, expected) => {
    expectCrop(applyAspectPreset({ ...DEFAULT_SNAPSHOT, crop: middle }, aspect, frame).crop, expected);
  });

  it('show as chosen what the crop is now', () => {
    const photo = { width: 4000, height: 3000 };
    const upright = { width: 3000, height: 4000 };
    const square = applyAspectPreset(DEFAULT_SNAPSHOT, '4:3', wide);
    // In the wide frame 4:3 keeps 0.75 of the width. The turn makes that 0.75 of the height, which
    // in 900 by 1600 is the shape of 3:4.
    const turned = turnPicture(square, 'right');

    expect(shownAspect(WHOLE_PICTURE, photo, '4:3')).toBe('4:3'); // pressed on a photo of that very shape
    // The 4:3 preset fits this crop as well, so the result depends on "free" standing before it in
    // the list of presets.
    expect(shownAspect(WHOLE_PICTURE, photo, '1:1')).toBe('free'); // its step was undone
    expect(shownAspect(middle, upright, '1:1')).toBe('free'); // dragged by hand
    expect(shownAspect(turned.crop, { width: 900, height: 1600 }, '4:3')).toBe('3:4');
  });
});

describe('dragging the crop', () => {
  // The first two presses are 0.05 off a corner on both axes, about 0.071 away and thus within the
  // reach of 0.08.
  it.each([
    ['the corner wins over the box', { x: 0.3, y: 0.3 }, 'topLeft'],
    ['a corner is taken from outside, too', { x: 0.8, y: 0.2 }, 'topRight'],
    ['the box', { x: 0.5, y: 0.4 }, 'box'],
    ['nothing', { x: 0.1, y: 0.5 }, null],
  ])('takes hold: %s', (_, press, grip) => {
    expect(findGrip(middle, press)).toBe(grip);
  });

  // The first corner would pass the right edge at 0.75, so it stops at 0.75 - 0.12 = 0.63. The box
  // would land at -0.15 and 1.65 and is held at 0 and 0.5.
  it.each([
    ['a corner stops short of the opposite one', 'topLeft', { x: 0.9, y: 0.9 }, rect(0.63, 0.63, 0.12, 0.12)],
    ['a corner moves only its own edges', 'bottomLeft', { x: 0.1, y: 0.9 }, rect(0.1, 0.25, 0.65, 0.65)],
    ['a corner stays inside', 'bottomRight', { x: 1.4, y: 0.6 }, rect(0.25, 0.25, 0.75, 0.35)],
    ['the box stays inside, as large as it was', 'box', { x: 0.1, y: 1.9 }, rect(0, 0.5, 0.5, 0.5)],
  ] as const)('%s', (_, grip, to, expected) => {
    // Only the box uses the starting point; a corner goes straight to where the pointer is.
    expectCrop(dragCrop(middle, grip, { x: 0.5, y: 0.5 }, to), expected);
  });
});

it('always keeps at least one pixel, and none beyond the picture', () => {
  // The left edge rounds to 3, one past the last column, and is brought back to 2; the width
  // rounds to 0 and is raised to 1.
  expect(cropPixels(rect(0.999, 0.88, 0.12, 0.12), { width: 3, height: 1000 })).toEqual({
    left: 2,
    top: 880,
    width: 1,
    height: 120,
  });
});

describe('turning and mirroring', () => {
  const edited = {
    ...DEFAULT_SNAPSHOT,
    crop: rect(0.1, 0.2, 0.3, 0.4),
    strokes: [{ tool: 'mosaic', color: '', size: 0.05, points: [{ x: 0.1, y: 0.2 }] }] as const,
  };

  // A turn to the right takes a point x, y to 1 - y, x. The crop's new left edge comes from its
  // old bottom one: 1 - (0.2 + 0.4) = 0.4. A turn to the left is kept as 270, not as -90.
  it.each([
    ['right', turnPicture(edited, 'right'), { x: 0.8, y: 0.1 }, rect(0.4, 0.1, 0.4, 0.3), [90, false, false]],
    ['left', turnPicture(edited, 'left'), { x: 0.2, y: 0.9 }, rect(0.2, 0.6, 0.4, 0.3), [270, false, false]],
    [
      'horizontally',
      mirrorPicture(edited, 'horizontal'),
      { x: 0.9, y: 0.2 },
      rect(0.6, 0.2, 0.3, 0.4),
      [0, true, false],
    ],
    ['vertically', mirrorPicture(edited, 'vertical'), { x: 0.1, y: 0.8 }, rect(0.1, 0.4, 0.3, 0.4), [0, false, true]],
  ] as const)('%s takes crop and strokes along', (_, moved, point, crop, orientation) => {
    expect(moved.strokes[0]?.points[0]?.x).toBeCloseTo(point.x);
    expect(moved.strokes[0]?.points[0]?.y).toBeCloseTo(point.y);
    expectCrop(moved.crop, crop);
    expect([moved.rotation, moved.flipH, moved.flipV]).toEqual(orientation);
  });

  it('mirrors what is seen: a picture on its side has its axes the other way round', () => {
    // The flips belong to the picture's own axes, before rotation, so at 90 degrees a mirroring
    // from left to right has to set flipV.
    const onItsSide = { ...DEFAULT_SNAPSHOT, rotation: 90 } as const;
    expect(mirrorPicture(onItsSide, 'horizontal')).toMatchObject({ flipH: false, flipV: true });
  });
});
