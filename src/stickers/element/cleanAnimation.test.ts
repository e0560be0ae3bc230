/*
 * Feeds animation JSON, as text, to cleanAnimation and checks for one of four outcomes: the data
 * passes unchanged, it loses a field, it is refused as too large, or it is refused as no
 * animation. The helpers build big cases out of a few small parts, so that most of the size comes
 * from repeating or nesting. Nothing is drawn or downloaded: what counts is the returned text or
 * the message of the error.
 */
import { expect, test } from 'vitest';
import { cleanAnimation } from './cleanAnimation';
import {
  animation,
  compositionLayer,
  fill,
  fixed,
  group,
  layer,
  repeater,
  shapeLayer,
  square,
} from './testing/animations';

/**
 * The drop tests search the output for this one string, so each of their cases puts it in a
 * different hiding place.
 */
const HOST = 'https://tracker.invalid/';
/**
 * btoa takes one character per byte, so a header can be written as a string with escapes. The type
 * says PNG whatever the bytes are: embeddedPixels goes by the first bytes, so the JPEG case can
 * use this too.
 */
const embedded = (header: string) => `data:image/png;base64,${btoa(header)}`;
/** The header of a square PNG whose side is so many times 256 px. */
const png = (side: string) => embedded(`\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0${side}\0\0\0${side}\0`);
/**
 * The side is the third of four big-endian bytes: 2 × 256 = 512 px, which makes 262,144 pixels.
 * Thirty-two such pictures reach the limit of 8,388,608 exactly and would pass; the 40 of a later
 * case come to 10,485,760.
 */
const PICTURE = png('\x02');
const withPictures = (...pictures: string[]) => animation([], { assets: pictures.map((p, id) => ({ id, p })) });

/**
 * Every place holds the same object, which works because JSON.stringify writes it out anew for
 * each.
 */
const times = <Item>(count: number, item: Item) => Array<Item>(count).fill(item);
const shapes = (...list: object[]) => animation([shapeLayer(...list)]);
const repeated = (copies: object, offset?: number) => shapes(square, fill, repeater(copies, offset));

/**
 * Both keyframes may look modest while the easing between them does not: with a y of 90,000, a
 * change from 1 to 2 shoots far past 2 on its way.
 */
function moving(from: number, to: number, easing = { x: [0.5], y: [0.5] }) {
  return {
    a: 1,
    k: [
      { t: 0, s: [from], i: easing, o: easing },
      { t: 60, s: [to] },
    ],
  };
}

const solid = layer({ ty: 1, sw: 9, sh: 9, sc: '#ff0000' });
const movingSquares = { ...square, p: moving(0, 60) };
const movingTrim = { ty: 'tm', s: moving(0, 50), e: fixed(100), o: fixed(0) };

/** Compositions that each show the next one several times, and the last one a layer. */
function nested(levels: number, copies: number, last: object = layer({ ty: 3 })) {
  // Each level multiplies the one below. With 7 levels of 3 copies the last layer is shown 3^7 =
  // 2,187 times, and with 30 levels of 2 copies over a billion times, from a very short text.
  const assets = Array.from({ length: levels }, (_, level) => ({
    id: `c${level}`,
    layers: times(copies, compositionLayer(`c${level + 1}`)),
  }));
  // The deepest asset has to be called `c${levels}`, because the loop's last level already refers
  // to that id.
  return animation([compositionLayer('c0')], { assets: [...assets, { id: `c${levels}`, layers: [last] }] });
}

// Guards against limits that are too strict. The figure has 20 layers of 10 animated outlines and
// is shown twice, so 400 outlines change, and the easing of the sparks overshoots a little. It may
// use nothing that the cleaner drops or rewrites, or the comparison would fail.
test('a rich but honest animation passes unchanged', () => {
  const outline = { i: times(12, [0, 0]), o: times(12, [1, 1]), v: times(12, [5, 5]), c: true };
  const path = { ty: 'sh', ks: { a: 1, k: times(10, { t: 0, s: [outline] }) } };
  const figure = times(20, { ...shapeLayer(...times(10, group(path, fill))), parent: 99 });
  const sparks = shapeLayer(square, fill, repeater(moving(1, 40, { x: [0.3], y: [1.4] })));
  const text = animation([compositionLayer('figure'), compositionLayer('figure'), sparks], {
    assets: [{ id: 'figure', layers: [...figure, layer({ ty: 3, ind: 99 })] }],
  });
  // Both sides are parsed, since the cleaner builds layers anew and may write their fields in
  // another order.
  expect(JSON.parse(cleanAnimation(text))).toEqual(JSON.parse(text));
});

// What goes may be the field alone or everything around it. A linked picture loses its whole
// asset, while embedded data behind a folder stays and gets an empty folder.
test.each([
  ['a linked picture', animation([], { assets: [{ id: 'a', p: `${HOST}a.png`, e: 1 }] })],
  ['a folder in front of embedded data', animation([], { assets: [{ id: 'a', u: HOST, p: PICTURE }] })],
  ['an address beside layers', animation([], { assets: [{ id: 'a', layers: [], p: HOST }] })],
  ['a slot', animation([], { assets: [{ id: 'a', p: PICTURE, sid: 's' }], slots: { s: { p: { p: HOST } } } })],
  ['fonts', animation([], { fonts: { list: [{ fPath: HOST }] } })],
  ['segments', animation([], { segments: [{ time: 0, name: HOST }] })],
  ['a solid filled from an address', animation([layer({ ty: 1, sc: `url(${HOST})` })])],
  ['an expression', shapes({ ...fill, o: { k: 1, x: `fetch("${HOST}")` } })],
  ['the id and class of a layer', animation([], { assets: [{ id: 'a', layers: [layer({ ln: HOST, cl: HOST })] }] })],
  ['the id and class of a shape', shapes(group({ ...fill, ln: HOST, cl: HOST }))],
  ['layers that bypass the assets', animation([layer({ ty: 0, layers: [{ nm: HOST }] })])],
])('drops %s', (_, text) => {
  // Searching the whole text also finds an address that was merely moved elsewhere. JSON.stringify
  // doesn't escape slashes, so it would appear there unaltered.
  expect(cleanAnimation(text)).not.toContain(HOST);
});

// The odd fractions are markers to search for. The mask itself survives, with its expansion set to
// 0.
test.each([
  ['dashes', shapes(square, { ty: 'st', d: [{ n: 'd', v: fixed(0.001) }] })],
  ['the expansion of a mask', animation([layer({ ty: 4, masksProperties: [{ mode: 's', x: fixed(-90.001) }] })])],
])('drops %s, which can take seconds to paint', (_, text) => {
  expect(cleanAnimation(text)).not.toContain('.001');
});

test('keeps an embedded picture', () => {
  const cleaned = JSON.parse(cleanAnimation(animation([], { assets: [{ id: 'a', w: 1, h: 1, p: PICTURE }] })));
  // The asset is built anew, so `u` and `e` appear although the input had neither. That is why the
  // unchanged animation above contains no picture.
  expect(cleaned.assets).toEqual([{ id: 'a', w: 1, h: 1, p: PICTURE, u: '', e: 1 }]);
});

// Several cases are small in each part and large only as a product: four repeaters of 15 in a row
// make 50,625 copies, and 150 within 150 make 22,500. Pictures that can't be measured count as
// infinitely large. In the JPEG case, a reader that took the stray bytes for a segment of length 2
// would land on a header of 1 × 1 px and let it pass.
test.each([
  ['20,000 copies', repeated(fixed(20_000))],
  ['copies given as text', repeated(fixed('20000'))],
  ['copies given as a list', repeated(fixed([20_000]))],
  ['copies that come later', repeated(moving(1, 20_000))],
  ['copies reached by overshooting', repeated(moving(1, 2, { x: [0.5], y: [90_000] }))],
  ['an easing that leaves its time span', repeated(moving(1, 2, { x: [-7], y: [1] }))],
  ['a huge offset of copies', repeated(fixed(2), -1e9)],
  ['repeaters in a row', shapes(square, fill, ...times(4, repeater(fixed(15))))],
  ['repeaters within repeaters', shapes(group(square, fill, repeater(fixed(150))), repeater(fixed(150)))],
  ['a star with a million points', shapes({ ty: 'sr', pt: fixed(1e6) })],
  ['a zigzag with a million ridges', shapes(square, { ty: 'zz', r: fixed(1e6) })],
  ['corners rounded over and over', shapes(square, ...times(30, { ty: 'rd' }))],
  ['a gradient with a million stops', shapes({ ty: 'gf', g: { p: 1e6 } })],
  ['a thousand fills of a thousand shapes', shapes(...times(1000, square), ...times(1000, fill))],
  ['compositions that multiply', nested(30, 2)],
  [
    'a composition within itself',
    animation([compositionLayer('a')], { assets: [{ id: 'a', layers: [compositionLayer('a')] }] }),
  ],
  ['a layer that is its own parent', animation([layer({ ty: 3, ind: 1, parent: '1' })])],
  ['ten thousand still solids', animation(times(10_000, solid))],
  ['thousands of moving solids', animation(times(3000, { ...solid, ks: { p: moving(0, 60) } }))],
  ['thousands that their parent moves', animation(times(3000, { ...solid, parent: 1 }))],
  ['one moving layer in compositions that multiply', nested(7, 3, { ...solid, ks: { p: moving(0, 60) } })],
  ['a moving shape copied thousands of times', shapes(square, fill, repeater(moving(1, 2500)))],
  ['outlines that change under many fills', shapes(...times(200, movingSquares), ...times(9, fill))],
  ['a moving trim after all that it cuts', shapes(...times(400, group(square, fill)), ...times(5, movingTrim))],
  [
    'mattes that turn into filters',
    animation(
      times(40, [
        { ...solid, td: 1 },
        { ...solid, tt: 2 },
      ]).flat(),
    ),
  ],
  ['a long chain of mattes', animation(times(200, 0).map((_, ind) => ({ ...solid, ind, td: 1, tt: 1, tp: ind - 1 })))],
  ['a matte that cuts out itself', animation([{ ...solid, ind: 1, tt: 1, tp: 1 }])],
  ['hundreds of masks', animation(times(40, { ...solid, masksProperties: times(10, { mode: 'a' }) }))],
  ['a picture of 16,384 px', withPictures(png('\x40'))],
  ['many pictures that add up', withPictures(...times(40, PICTURE))],
  ['a drawing, whose cost is unknown', withPictures('data:image/svg+xml,<svg/>')],
  ['a JPEG with a header among stray bytes', withPictures(embedded('\xff\xd8\0\0\0\x02\xff\xc0\0\0\0\0\x01\0\x01'))],
  ['endless nesting', `{"layers":${'['.repeat(500)}${']'.repeat(500)}}`],
])('refuses %s', (_, text) => {
  // One message serves all limits: the number of values, the depth of nesting, the two costs and
  // the sum of pixels.
  expect(() => cleanAnimation(text)).toThrow('TGS animation is too large');
});

// All of these parse as JSON, so the error comes from the check of the shape. The last one has
// `layers` that imitate a list by their length, which Array.isArray doesn't accept.
test.each(['7', 'null', '"text"', '[]', '{}', '{"layers":{"length":1e9}}'])('%s is no animation', (text) => {
  expect(() => cleanAnimation(text)).toThrow('Invalid TGS animation');
});
