import type { FrameDrawing } from './frameDrawing';
import type { FrameId } from './frames';

/** Rings, underlays and cuts of all frames. What is drawn around them stands in `frameOrnaments`. */
export const FRAME_RINGS = {
  none: {},
  'thin-cyan': { border: [[2, 3], '#29b6f6'], glow: [14, 'rgb(41 182 246 / 0.72)'] },
  'double-emerald': {
    border: [2, '#34d399'],
    spacing: 2,
    innerRing: [2, '#050b16'],
    glow: [14, 'rgb(52 211 153 / 0.65)'],
  },
  'soft-pink': { border: [[2, 3], '#f472b6'], glow: [18, 'rgb(244 114 182 / 0.7)'] },
  'clean-gold': {
    spacing: 2.5,
    fill: 'linear-gradient(135deg, #fef08a, #d97706, #fde047)',
    glow: [14, 'rgb(251 191 36 / 0.6)'],
    gap: true,
  },
  'thin-violet': { border: [[2, 3], '#a855f7'], glow: [14, 'rgb(168 85 247 / 0.72)'] },
  'thin-crimson': { border: [[2, 3], '#f43f5e'], glow: [14, 'rgb(244 63 94 / 0.72)'] },
  'double-arctic': {
    border: [2, '#7dd3fc'],
    spacing: 2,
    innerRing: [2, '#050b16'],
    glow: [14, 'rgb(125 211 252 / 0.68)'],
  },
  'minimal-pearl': {
    spacing: 2.5,
    fill: 'linear-gradient(135deg, #f8fafc, #cbd5e1, #e2e8f0)',
    glow: [12, 'rgb(226 232 240 / 0.5)'],
    gap: true,
  },
  'neon-lime': { border: [[2, 3], '#84cc16'], glow: [15, 'rgb(132 204 22 / 0.78)'] },
  'pastel-sage': { border: [[2, 2.5], '#a3c9a8'], glow: [8, 'rgb(163 201 168 / 0.28)'] },
  'pastel-rose': { border: [[2, 2.5], '#dfa8b6'], glow: [8, 'rgb(223 168 182 / 0.28)'] },
  'pastel-lavender': { border: [[2, 2.5], '#c4b5dc'], glow: [8, 'rgb(196 181 220 / 0.28)'] },
  'pastel-sky': { border: [[2, 2.5], '#9ec5dc'], glow: [8, 'rgb(158 197 220 / 0.28)'] },
  'pastel-sand': { border: [[2, 2.5], '#d8c3a5'], glow: [8, 'rgb(216 195 165 / 0.24)'] },
  'muted-slate': { border: [[2, 2.5], '#94a3b8'], glow: [6, 'rgb(148 163 184 / 0.22)'] },

  'prism-spin': {
    spacing: 3,
    gap: true,
    underlays: [
      {
        fill: 'conic-gradient(#22d3ee, #818cf8, #ec4899, #f59e0b, #34d399, #22d3ee)',
        glow: [16, 'rgb(168 85 247 / 0.6)'],
        motion: 'qel-spin-slow',
      },
    ],
  },
  'plasma-pulse': {
    spacing: 3,
    gap: true,
    underlays: [
      {
        fill: 'linear-gradient(135deg, #38bdf8, #a855f7, #ec4899)',
        glow: [14, 'rgb(168 85 247 / 0.55)'],
        motion: 'qel-frame-pulse',
        color: '#a855f7',
      },
    ],
  },
  'arctic-frost': {
    spacing: 3,
    gap: true,
    underlays: [
      {
        fill: 'conic-gradient(from 45deg, #e0f2fe, #38bdf8, #0284c7, #bae6fd, #e0f2fe)',
        glow: [16, 'rgb(125 211 252 / 0.75)'],
      },
    ],
  },
  'ember-glow': {
    spacing: 3,
    gap: true,
    underlays: [
      {
        fill: 'conic-gradient(#f97316, #ef4444, #fbbf24, #be123c, #f97316)',
        glow: [16, 'rgb(249 115 22 / 0.65)'],
        motion: 'qel-spin-slow',
      },
    ],
  },
  'pixel-retro': {
    cut: 'pixel',
    spacing: 3,
    fill: 'linear-gradient(135deg, #22d3ee, #3b82f6, #f472b6)',
    glow: [[8, 16], 'rgb(34 211 238 / 0.55)'],
    innerRing: [2, '#050b16'],
    gap: true,
  },
  'sakura-petal': {
    spacing: 3,
    fill: 'linear-gradient(135deg, #fbcfe8, #f472b6, #e11d48)',
    glow: [15, 'rgb(244 114 182 / 0.6)'],
    gap: true,
  },
  'obsidian-gold': {
    spacing: 3,
    fill: 'conic-gradient(from 30deg, #18181b, #fbbf24, #27272a, #f59e0b, #18181b)',
    glow: [14, 'rgb(251 191 36 / 0.52)'],
    innerRing: [1, 'rgb(251 191 36 / 0.4)'],
    gap: true,
  },
  'synthwave-ring': {
    spacing: 3,
    gap: true,
    underlays: [
      {
        fill: 'conic-gradient(#ff2a85, #ff7b00, #ffd500, #22d3ee, #a855f7, #ff2a85)',
        glow: [16, 'rgb(244 63 94 / 0.65)'],
        motion: 'qel-spin-slow',
      },
    ],
  },
  'toxic-pulse': {
    spacing: 3,
    gap: true,
    underlays: [
      {
        fill: 'linear-gradient(135deg, #a3e635, #10b981, #bef264)',
        glow: [14, 'rgb(132 204 22 / 0.55)'],
        motion: 'qel-frame-pulse',
        color: '#84cc16',
      },
    ],
  },
  'holo-glass': {
    spacing: 3,
    gap: true,
    underlays: [
      {
        fill: 'conic-gradient(from 120deg, rgb(255 255 255 / 0.9), rgb(56 189 248 / 0.85), rgb(244 114 182 / 0.85), rgb(167 243 208 / 0.85), rgb(255 255 255 / 0.9))',
        glow: [16, 'rgb(186 230 253 / 0.65)'],
        motion: 'qel-spin-slow',
      },
    ],
  },
  'emerald-circuit': {
    spacing: 3,
    fill: 'linear-gradient(135deg, #064e3b, #10b981, #34d399)',
    glow: [14, 'rgb(16 185 129 / 0.6)'],
    gap: true,
  },
  'pastel-pearl-ring': {
    spacing: 2.5,
    fill: 'linear-gradient(135deg, #e2e8f0, #cbd5e1, #9ec5dc)',
    glow: [10, 'rgb(203 213 225 / 0.28)'],
    gap: true,
  },
  'pastel-silk-duo': {
    spacing: 2.5,
    fill: 'linear-gradient(135deg, #dfa8b6, #c4b5dc, #9ec5dc)',
    glow: [10, 'rgb(196 181 220 / 0.28)'],
    gap: true,
  },

  'cosmic-diamond': { cut: 'diamond' },
  'cyber-hud': { spacing: 3, gap: true },
  'hex-crystal': { cut: 'hexagon' },
  'star-orbit': { spacing: 2.5, fill: 'linear-gradient(135deg, #c084fc, #38bdf8)', gap: true },
  'royal-crown': {
    spacing: 3,
    fill: 'linear-gradient(135deg, #fde047, #f59e0b, #a855f7)',
    glow: [18, 'rgb(250 204 21 / 0.55)'],
    gap: true,
  },
  'dragon-flame': {
    spacing: 3,
    gap: true,
    underlays: [
      {
        beyond: 0.03,
        fill: 'conic-gradient(#f43f5e, #fb923c, transparent 40%, #a855f7, #f43f5e)',
        glow: [[4, 10], 'rgb(244 63 94 / 0.75)'],
        glowFollowsFill: true,
        motion: 'qel-spin-slow',
      },
      { inset: 1, dashes: [[2, 2.5], 'rgb(251 146 60 / 0.85)'], opacity: 0.8, motion: 'qel-spin-reverse' },
    ],
  },
  'angel-wings': {
    spacing: 3,
    fill: 'linear-gradient(135deg, #e0f2fe, #bae6fd, #fef08a)',
    glow: [16, 'rgb(186 230 253 / 0.75)'],
    gap: true,
  },
  'devil-horns': {
    spacing: 3,
    fill: 'linear-gradient(135deg, #ef4444, #991b1b, #f97316)',
    glow: [16, 'rgb(239 68 68 / 0.72)'],
    gap: true,
  },
  'galactic-vortex': {
    spacing: 3,
    fill: 'linear-gradient(135deg, #312e81, #7c3aed, #22d3ee)',
    glow: [16, 'rgb(124 58 237 / 0.7)'],
    gap: true,
  },
  'mecha-visor': {
    spacing: 3,
    fill: 'linear-gradient(135deg, #0ea5e9, #1e293b, #f59e0b)',
    glow: [14, 'rgb(14 165 233 / 0.65)'],
    gap: true,
  },
  'blood-moon': {
    spacing: 3,
    gap: true,
    underlays: [
      {
        fill: 'conic-gradient(#450a0a, #dc2626, #fb7185, #7f1d1d, #450a0a)',
        glow: [18, 'rgb(220 38 38 / 0.75)'],
        motion: 'qel-spin-slow',
      },
    ],
  },
  'golden-laurel': {
    spacing: 3,
    fill: 'linear-gradient(135deg, #fef08a, #d97706, #b45309)',
    glow: [16, 'rgb(245 158 11 / 0.62)'],
    gap: true,
  },
  'neon-cat-ears': {
    spacing: 3,
    fill: 'linear-gradient(135deg, #f472b6, #c084fc, #22d3ee)',
    glow: [16, 'rgb(244 114 182 / 0.72)'],
    gap: true,
  },
} as const satisfies Record<FrameId, Omit<FrameDrawing, 'ornaments'>>;
