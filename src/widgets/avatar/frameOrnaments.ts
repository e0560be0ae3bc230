/*
 * Holds, as plain data, the drawings around a ring by frame id; FrameLayer looks a frame up and
 * hands each ornament to FrameOrnament, and a frame without an entry gets none. Paths use canvas
 * units, 120 by 120 with the centre at 60 60 unless an ornament sets its own canvas. In a pair of
 * sizes the compact one comes first, so a width of [3.5, 2.6] is stronger on a small avatar. A
 * fill or stroke may name a gradient, but only one of the same ornament. Motion belongs to a whole
 * ornament, so parts that turn in opposite directions are separate ornaments.
 */
import type { Gradient, Ornament } from './frameDrawing';
import type { FrameId } from './frames';
import { circle, ellipse, line, polygon, roundedSquare } from './outlines';

/**
 * The petal starts and ends at 0 0, its base, and points up to y -20 with a notch at -16. Each use
 * puts it in place with a transform, which SVG applies from right to left: 'translate(89 32)
 * rotate(20)' first turns the petal about its base and then moves that base to 89 32. The other
 * way round, the turn would also swing the offset about the corner of the canvas. A scale of 0.85,
 * written last and so applied first, makes it 17 high and leaves the base where it is.
 */
const PETAL = 'M0 0C-9 -4 -10 -15 -4 -20L0 -16L4 -20C10 -15 9 -4 0 0Z';

/**
 * Runs from the top left to the bottom right corner of the box of the shape it paints. The points
 * are fractions of that box, not canvas units, so each shape that shares a gradient gets its full
 * range of colours, whatever its size. The box is taken before the shape's transform: on a square
 * turned by 45 degrees the colours run from top to bottom. A straight level or upright line has a
 * box without height or width, and SVG paints nothing there with such a gradient.
 */
function diagonal(...stops: Gradient['stops']): Gradient {
  // Stops are pairs of a colour and its place from 0 to 1, in rising order, since SVG lifts a stop
  // that falls behind up to the one before it. A middle stop at 0.6, as in the crown's gold, is
  // reached after 60% of the way and leaves 40% for the last blend. Places within a gradient must
  // differ, because GradientRow uses them as React keys. Gradients with another direction, such as
  // one from left to right, are written out in full below.
  return { from: [0, 0], to: [1, 1], stops };
}

/** What is drawn around a ring: each ornament above the one before it. */
export const FRAME_ORNAMENTS: Partial<Record<FrameId, readonly Ornament[]>> = {
  'sakura-petal': [
    {
      beyond: 0.1,
      glow: [[3, 6], 'rgb(244 114 182 / 0.75)'],
      shapes: [
        { d: PETAL, fill: '#fbcfe8', stroke: '#f472b6', width: 1.2, transform: 'translate(89 32) rotate(20)' },
        {
          d: PETAL,
          fill: '#f9a8d4',
          stroke: '#ec4899',
          width: 1,
          transform: 'translate(92 34) rotate(84) scale(0.85)',
        },
        { d: PETAL, fill: '#fbcfe8', stroke: '#f472b6', width: 1.2, transform: 'translate(31 90) rotate(-130)' },
        { d: circle(106, 34, 2), fill: '#fdf2f8', fine: true },
      ],
    },
  ],
  'emerald-circuit': [
    {
      beyond: 0.09,
      glow: [[3, 6], 'rgb(52 211 153 / 0.8)'],
      shapes: [
        { d: circle(60, 60, 55), stroke: '#34d399', width: [2.8, 2.2], dash: '24 12 8 12' },
        { d: circle(60, 5, 2.6) + circle(60, 115, 2.6), fill: '#a7f3d0' },
        { d: circle(115, 60, 2.6) + circle(5, 60, 2.6), fill: '#34d399' },
      ],
    },
  ],
  'cosmic-diamond': [
    {
      beyond: 0.15,
      glow: [[4, 10], 'rgb(192 132 252 / 0.85)'],
      gradients: {
        falling: diagonal(['#38bdf8', 0], ['#c084fc', 0.5], ['#f472b6', 1]),
        rising: {
          from: [1, 0],
          to: [0, 1],
          stops: [
            ['#f472b6', 0],
            ['#818cf8', 0.5],
            ['#22d3ee', 1],
          ],
        },
      },
      shapes: [
        { d: roundedSquare(76, 18), stroke: 'rising', width: [3.5, 2.6], opacity: 0.72, transform: 'rotate(45 60 60)' },
        { d: roundedSquare(70, 16), stroke: 'falling', width: [2.5, 2], opacity: 0.48, transform: 'rotate(33 60 60)' },
        { d: roundedSquare(80, 19), stroke: 'falling', width: [3.2, 2.8], transform: 'rotate(45 60 60)' },
        { d: circle(60, 4, 2.6), fill: '#e0f2fe', fine: true },
        { d: circle(116, 60, 2.2), fill: '#f9a8d4', fine: true },
        { d: circle(60, 116, 2.4), fill: '#c084fc', fine: true },
        { d: circle(4, 60, 2.2), fill: '#67e8f9', fine: true },
      ],
    },
  ],
  'cyber-hud': [
    {
      beyond: 0.1,
      glow: [[3, 7], 'rgb(34 211 238 / 0.8)'],
      motion: 'qel-spin-slow',
      shapes: [{ d: circle(60, 60, 55), stroke: '#22d3ee', width: [3.5, 2.6], dash: '34 18 12 18' }],
    },
    {
      beyond: 0.1,
      glow: [[3, 7], 'rgb(34 211 238 / 0.8)'],
      motion: 'qel-spin-reverse',
      shapes: [{ d: circle(60, 60, 49), stroke: '#c084fc', width: [2.4, 1.8], dash: '16 14' }],
    },
  ],
  'hex-crystal': [
    {
      beyond: 0.1,
      glow: [[4, 9], 'rgb(96 165 250 / 0.8)'],
      gradients: { crystal: diagonal(['#67e8f9', 0], ['#60a5fa', 0.5], ['#a855f7', 1]) },
      shapes: [
        {
          d: polygon([60, 4], [109, 32], [109, 88], [60, 116], [11, 88], [11, 32]),
          stroke: 'crystal',
          width: [4.5, 3.4],
        },
        {
          d: polygon([60, 11], [103, 36], [103, 84], [60, 109], [17, 84], [17, 36]),
          stroke: 'rgb(255 255 255 / 0.4)',
          width: 1.2,
        },
      ],
    },
  ],
  'star-orbit': [
    {
      beyond: 0.14,
      glow: [[3, 8], 'rgb(232 121 249 / 0.75)'],
      gradients: {
        orbit: {
          from: [0, 0],
          to: [1, 0],
          stops: [
            ['#38bdf8', 0],
            ['#e879f9', 0.5],
            ['#fde047', 1],
          ],
        },
      },
      shapes: [
        { d: ellipse(60, 60, 56, 23), stroke: 'orbit', width: [2.6, 2], opacity: 0.9, transform: 'rotate(-24 60 60)' },
        {
          d: ellipse(60, 60, 55, 20),
          stroke: 'rgb(125 211 252 / 0.65)',
          width: [2, 1.5],
          transform: 'rotate(28 60 60)',
        },
        { d: circle(15, 40, 2.8), fill: '#fde047', fine: true },
        { d: circle(104, 78, 2.6), fill: '#67e8f9', fine: true },
        { d: circle(98, 36, 2), fill: '#f9a8d4', fine: true },
      ],
    },
  ],
  'royal-crown': [
    {
      canvas: [48, 28],
      above: { width: [0.56, 0.48], top: [-0.28, -0.24] },
      glow: [6, 'rgb(250 204 21 / 0.85)'],
      gradients: { gold: diagonal(['#fef08a', 0], ['#f59e0b', 0.6], ['#e879f9', 1]) },
      motion: 'qel-crown-float',
      shapes: [
        {
          d: polygon([5, 24], [3, 9], [14, 16], [24, 4], [34, 16], [45, 9], [43, 24]),
          fill: 'gold',
          stroke: '#fffbeb',
          width: 1.5,
        },
        { d: circle(24, 3.5, 2), fill: '#e0f2fe' },
      ],
    },
  ],
  'angel-wings': [
    {
      canvas: [160, 120],
      beyond: [0.08, 0.1],
      beyondSides: [0.16, 0.24],
      glow: [[3, 7], 'rgb(224 242 254 / 0.85)'],
      gradients: { feathers: diagonal(['#ffffff', 0], ['#bae6fd', 0.65], ['#7dd3fc', 1]) },
      shapes: [
        {
          d: 'M34 62C26 68 14 66 9 56C13 58 17 57 19 55C11 52 6 45 5 36C9 40 13 41 16 40C9 34 5 26 4 16C15 20 25 28 30 39C33 46 35 54 34 62Z',
          fill: 'feathers',
          stroke: '#e0f2fe',
          width: 1.2,
          mirrored: true,
        },
      ],
    },
  ],
  'devil-horns': [
    {
      beyond: [0.12, 0.18],
      glow: [[3, 7], 'rgb(239 68 68 / 0.85)'],
      gradients: {
        horn: {
          from: [0, 1],
          to: [1, 0],
          stops: [
            ['#7f1d1d', 0],
            ['#ef4444', 0.6],
            ['#fb923c', 1],
          ],
        },
      },
      shapes: [
        {
          d: 'M32 24C22 18 19 8 24 -2C26 8 31 14 40 18Z',
          fill: 'horn',
          stroke: '#fca5a5',
          width: 1.2,
          mirrored: true,
        },
      ],
    },
  ],
  'galactic-vortex': [
    {
      beyond: 0.12,
      glow: [[3, 8], 'rgb(167 139 250 / 0.85)'],
      motion: 'qel-spin-slow',
      shapes: [
        { d: 'M60 4A56 56 0 0 1 114 48', stroke: '#38bdf8', width: [3.2, 2.6] },
        { d: 'M60 116A56 56 0 0 1 6 72', stroke: '#e879f9', width: [3.2, 2.6] },
      ],
    },
    {
      beyond: 0.12,
      glow: [[3, 8], 'rgb(167 139 250 / 0.85)'],
      motion: 'qel-spin-reverse',
      shapes: [{ d: circle(60, 60, 51), stroke: '#a78bfa', width: [2, 1.6], dash: '10 14' }],
    },
    {
      beyond: 0.12,
      glow: [[3, 8], 'rgb(167 139 250 / 0.85)'],
      shapes: [
        { d: circle(14, 24, 2), fill: '#e0f2fe', fine: true },
        { d: circle(106, 96, 2.2), fill: '#f0abfc', fine: true },
      ],
    },
  ],
  'mecha-visor': [
    {
      beyond: 0.11,
      glow: [[3, 6], 'rgb(56 189 248 / 0.8)'],
      shapes: [
        { d: line([22, 14], [42, 6], [78, 6], [98, 14]), stroke: '#38bdf8', width: [3.2, 2.5] },
        { d: line([22, 106], [42, 114], [78, 114], [98, 106]), stroke: '#f59e0b', width: [3.2, 2.5] },
        { d: line([10, 38], [5, 60], [10, 82]), stroke: '#38bdf8', width: [3, 2.2], mirrored: true },
      ],
    },
  ],
  'blood-moon': [
    {
      beyond: 0.12,
      shapes: [{ d: 'M92 8A12 12 0 1 1 108 24A9 9 0 0 0 92 8Z', fill: '#fda4af', stroke: '#ef4444', width: 1.2 }],
    },
  ],
  'golden-laurel': [
    {
      beyond: 0.14,
      glow: [[3, 6], 'rgb(251 191 36 / 0.8)'],
      shapes: [
        { d: 'M36 108C-3 88 -4 30 32 8', stroke: '#fbbf24', width: [3, 2.2], dash: '6 6', mirrored: true },
        {
          d: polygon([60, 0], [63, 7], [70, 7], [64, 11], [66, 18], [60, 14], [54, 18], [56, 11], [50, 7], [57, 7]),
          fill: '#fef08a',
        },
      ],
    },
  ],
  'neon-cat-ears': [
    {
      beyond: 0.18,
      glow: [[3, 7], 'rgb(244 114 182 / 0.85)'],
      shapes: [
        { d: polygon([22, 26], [14, -2], [44, 14]), fill: '#1e1b4b', stroke: '#22d3ee', width: 2.4, mirrored: true },
        { d: polygon([24, 22], [20, 6], [37, 15]), fill: '#f472b6', mirrored: true },
      ],
    },
  ],
};
