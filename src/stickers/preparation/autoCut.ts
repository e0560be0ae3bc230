import { DEFAULT_TOLERANCE } from '../pixels/classicRemoval';
import { isPlausibleCutout } from '../pixels/modelCutout';
import { showsFigure } from '../pixels/transparency';
import type { ModelProgress } from './model.worker';
import { runPixelJob } from './pixelWorker';
import { connectWorker } from './workerCalls';

export interface AutoCutOptions {
  /** The model is tried first, unless false. */
  preferAi?: boolean;
  /** Of the classic removal. */
  tolerance?: number;
  onStatus?(text: string): void;
}

export interface AutoCut {
  picture: ImageData;
  usedAi: boolean;
}

const callModel = connectWorker<ImageData, ImageData, ModelProgress>(
  () => new Worker(new URL('./model.worker.ts', import.meta.url), { type: 'module' }),
  { ms: 28_000, message: 'AI_TIMEOUT' },
);

/**
 * Cuts by the model, or by the classic removal where the model fails or finds no subject. The result is pixels and
 * not a canvas, because a canvas forgets the colours of transparent pixels, which further cuts rely on.
 */
export async function runAutoBackgroundRemoval(source: ImageData, options: AutoCutOptions = {}): Promise<AutoCut> {
  const { preferAi = true, tolerance = DEFAULT_TOLERANCE, onStatus } = options;
  const cutout = preferAi ? await tryAiBackgroundRemoval(source, onStatus) : null;
  if (cutout && isPlausibleCutout(cutout.data)) {
    const picture = await runPixelJob({ kind: 'finishModelCut', picture: cutout, source: source.data });
    // Finishing takes away islands and haze: of some pictures the model has kept nothing else.
    if (showsFigure(picture)) return { picture, usedAi: true };
  }

  onStatus?.('Умная очистка фона по контуру...');
  return { picture: await runPixelJob({ kind: 'classicCut', picture: source, tolerance }), usedAi: false };
}

async function tryAiBackgroundRemoval(source: ImageData, onStatus?: (text: string) => void): Promise<ImageData | null> {
  onStatus?.('ИИ анализирует контур...');
  try {
    return await callModel(source, (progress) => {
      if (progress.total > 0) onStatus?.(describeProgress(progress));
    });
  } catch (error) {
    console.warn('AI background removal fallback triggered:', error);
    return null;
  }
}

function describeProgress({ stage, current, total }: ModelProgress): string {
  const percent = Math.min(99, Math.round((current / total) * 100));
  return stage === 'fetch' ? `Загрузка ИИ-модели: ${percent}%` : `ИИ вырезает фон: ${percent}%`;
}
