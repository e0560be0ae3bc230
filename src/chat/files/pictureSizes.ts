import type { Message } from '../../../protocol/records';
import type { Clock, TextStorage } from '../../core/platform';
import { BoundedCache } from '../../core/tools/boundedCache';
import { listOf, storedValue } from '../../core/tools/storedValue';

/** In px of the file itself. */
export interface PictureSize {
  width: number;
  height: number;
}

/**
 * Measured sizes of pictures and videos. A message doesn't say them, and a chat whose pictures find their shape one
 * after the other jumps with each, so those seen before have it from the start, also after a reload.
 */
export interface PictureSizes {
  get(message: Message): PictureSize | undefined;
  set(message: Message, size: PictureSize): void;
  /** Measures a picture that is being sent: its message then appears in its shape. */
  expect(file: File): Promise<void>;
  /** At logout. */
  forget(): void;
}

const KEY = 'qel_picture_sizes';
const MAX_PICTURES = 1000;
/** The pictures of a chat arrive together, and are stored together. */
const SAVE_AFTER_MS = 1000;

/** Message id, width, height. */
type StoredSize = [string, number, number];

interface PictureSizesOptions {
  storage: TextStorage;
  clock: Clock;
  measurePicture: (file: File) => Promise<PictureSize | null>;
}

export function createPictureSizes({ storage, clock, measurePicture }: PictureSizesOptions): PictureSizes {
  const stored = storedValue({ storage, key: KEY, form: listOf(isStoredSize), otherwise: [] });
  const sizes = new BoundedCache<string, PictureSize>({ maxEntries: MAX_PICTURES });
  const expected = new BoundedCache<string, PictureSize>({ maxEntries: 100 });
  let cancelSaving: (() => void) | null = null;
  for (const [id, width, height] of stored.load()) sizes.set(id, { width, height });

  const save = () => {
    cancelSaving = null;
    const entries = sizes.keys().map((id): StoredSize => {
      const { width = 0, height = 0 } = sizes.get(id) ?? {};
      return [id, width, height];
    });
    stored.save(entries);
  };

  return {
    get: ({ id, fileName, fileSize }) => sizes.get(id) ?? expected.get(describeFile(fileName, fileSize)),
    set: ({ id }, { width, height }) => {
      const known = sizes.get(id);
      if (known?.width === width && known.height === height) return;
      sizes.set(id, { width, height });
      cancelSaving ??= clock.after(SAVE_AFTER_MS, save);
    },
    expect: async (file) => {
      const measured = await measurePicture(file);
      if (measured) expected.set(describeFile(file.name, file.size), measured);
    },
    forget: () => {
      cancelSaving?.();
      cancelSaving = null;
      sizes.clear();
      expected.clear();
      stored.remove();
    },
  };
}

function describeFile(name: string, bytes: number): string {
  return `${bytes} ${name}`;
}

function isStoredSize(entry: unknown): entry is StoredSize {
  if (!Array.isArray(entry)) return false;
  const [id, ...sides] = entry;
  return typeof id === 'string' && sides.length === 2 && sides.every((side) => Number.isFinite(side) && side > 0);
}
