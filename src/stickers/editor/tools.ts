/*
 * Describes the four editing tools as data for the editor's controls and for the stage input:
 * their starting settings, picker entries and hints, and which of them draw strokes.
 */
import { Eraser, Hand, type LucideIcon, Paintbrush, WandSparkles } from 'lucide-react';

export type Tool = 'wand' | 'erase' | 'restore' | 'pan';

export interface ToolSettings {
  tool: Tool;
  tolerance: number;
  contiguous: boolean;
  /** The radius, in pixels of the picture. */
  brushSize: number;
  softEdge: boolean;
}

export const DEFAULT_SETTINGS: ToolSettings = {
  tool: 'wand',
  tolerance: 30,
  contiguous: true,
  brushSize: 22,
  softEdge: true,
};

/**
 * The check keeps values within Tool, but a tool left out of this list still compiles. TOOL_HINTS,
 * a full Record, does demand an entry for each one.
 */
export const TOOLS = [
  { value: 'wand', label: 'Палочка (клик)', icon: WandSparkles },
  { value: 'erase', label: 'Ластик (стереть)', icon: Eraser },
  { value: 'restore', label: 'Вернуть деталь', icon: Paintbrush },
  { value: 'pan', label: 'Двигать холст', icon: Hand },
] satisfies { value: Tool; label: string; icon: LucideIcon }[];

export const TOOL_HINTS = {
  wand: 'Подсказка: кликните по любому куску фона на картинке выше. Если удалилось мало — прибавьте ползунок, если задело персонажа — нажмите «Отменить» и уменьшите.',
  erase: 'Проведите зажатой мышкой или пальцем по остаткам фона, чтобы стереть их.',
  restore: 'Проведите по месту, которое случайно стёрлось — оно восстановится из оригинала.',
  pan: 'Перетаскивайте картинку мышкой или пальцем для удобной работы с мелкими деталями на увеличении.',
} satisfies Record<Tool, string>;

/**
 * The stage input starts a dragged stroke for these two; the wand acts once per press.
 */
export const isBrush = (tool: Tool) => tool === 'erase' || tool === 'restore';
