/** Places are fractions (0 to 1) of the picture as it stands after turning, before cropping. */
export interface Point {
  x: number;
  y: number;
}

export interface CropRect extends Point {
  w: number;
  h: number;
}

export interface Stroke {
  tool: 'brush' | 'mosaic';
  /** The mosaic has no colour of its own. */
  color: string;
  /** Width as a part of the picture's shorter side. */
  size: number;
  points: readonly Point[];
}

/** All that was done to a photo. The photo itself stays untouched until it is sent. */
export interface PhotoEditSnapshot {
  /** Clockwise, in degrees. */
  rotation: 0 | 90 | 180 | 270;
  /** Mirrored about its own vertical or horizontal axis, before it is turned. */
  flipH: boolean;
  flipV: boolean;
  crop: CropRect;
  strokes: readonly Stroke[];
  filterId: FilterId;
  /** Per cent; 100 changes nothing. */
  brightness: number;
  contrast: number;
  saturation: number;
}

export type FilterId = (typeof FILTER_PRESETS)[number]['id'];
export type AspectId = (typeof ASPECT_PRESETS)[number]['id'];

export const ASPECT_PRESETS = [
  { id: 'free', label: 'Свободно', ratio: null },
  { id: '1:1', label: '1:1', ratio: 1 },
  { id: '4:3', label: '4:3', ratio: 4 / 3 },
  { id: '16:9', label: '16:9', ratio: 16 / 9 },
  { id: '3:4', label: '3:4', ratio: 3 / 4 },
] as const;

export const BRUSH_COLORS = [
  '#ffffff',
  '#0f172a',
  '#ef4444',
  '#f59e0b',
  '#22c55e',
  '#38bdf8',
  '#a855f7',
  '#ec4899',
] as const;

export const FILTER_PRESETS = [
  { id: 'none', label: 'Оригинал', filter: '' },
  { id: 'bw', label: 'Ч/Б', filter: 'grayscale(100%) contrast(108%)' },
  { id: 'warm', label: 'Тёплый', filter: 'sepia(28%) saturate(125%) brightness(104%)' },
  { id: 'cool', label: 'Холодный', filter: 'hue-rotate(14deg) saturate(112%) brightness(102%)' },
  { id: 'vivid', label: 'Яркий', filter: 'contrast(118%) saturate(135%)' },
  { id: 'vintage', label: 'Винтаж', filter: 'sepia(42%) contrast(95%) brightness(96%)' },
] as const;

export const WHOLE_PICTURE: CropRect = { x: 0, y: 0, w: 1, h: 1 };

export const DEFAULT_SNAPSHOT: PhotoEditSnapshot = {
  rotation: 0,
  flipH: false,
  flipV: false,
  crop: WHOLE_PICTURE,
  strokes: [],
  filterId: 'none',
  brightness: 100,
  contrast: 100,
  saturation: 100,
};

export function isSameCrop(a: CropRect, b: CropRect): boolean {
  const isNear = (key: keyof CropRect) => Math.abs(a[key] - b[key]) < 1e-6;
  return isNear('x') && isNear('y') && isNear('w') && isNear('h');
}

export function isSameEdit(a: PhotoEditSnapshot, b: PhotoEditSnapshot): boolean {
  const { crop, strokes, ...rest } = a;
  const isSameList =
    strokes.length === b.strokes.length && strokes.every((stroke, index) => stroke === b.strokes[index]);
  return (
    isSameList &&
    isSameCrop(crop, b.crop) &&
    Object.entries(rest).every(([key, value]) => b[key as 'rotation'] === value)
  );
}

/** The text for a canvas or a style; "none" when the colours stay as they are. */
export function buildCssFilter(snapshot: PhotoEditSnapshot): string {
  const tuned = (name: string, percent: number) => (percent === 100 ? '' : `${name}(${percent}%)`);
  const preset = FILTER_PRESETS.find(({ id }) => id === snapshot.filterId);
  const parts = [
    tuned('brightness', snapshot.brightness),
    tuned('contrast', snapshot.contrast),
    tuned('saturate', snapshot.saturation),
    preset?.filter,
  ];
  return parts.filter(Boolean).join(' ') || 'none';
}
