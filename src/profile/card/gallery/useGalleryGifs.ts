import { isGifUrl } from '../../gif/playback/gifBytes';
import { type SyncedGifBinding, useSyncedGifGroup } from '../../gif/playback/useSyncedGifGroup';
import { readPicturePath } from '../../style/picturePath';
import type { Gallery } from '../cardProps';
import { usePictureUrl } from '../usePictureUrl';

/** Plays the GIFs among `cells` in step. `bindingOf` answers only for those: a lone GIF plays by itself. */
export function useGalleryGifs({ slots }: Gallery, cells: readonly number[]) {
  const pictureUrl = usePictureUrl();
  const entries = cells
    .filter((slot) => isGifUrl(readPicturePath(slots[slot])))
    .map((slotIdx) => ({ slotIdx, url: pictureUrl(slots[slotIdx]) }));
  const binding = useSyncedGifGroup(entries);

  const bindingOf = (slot: number): SyncedGifBinding | undefined =>
    entries.length > 1 && entries.some(({ slotIdx }) => slotIdx === slot) ? binding : undefined;
  return { containerRef: binding.containerRef, bindingOf };
}
