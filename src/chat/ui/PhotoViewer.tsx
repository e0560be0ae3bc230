import { useStore } from 'zustand';
import { MediaLightbox } from '../../widgets/lightbox/MediaLightbox';
import type { Photos } from '../files/photos';

/** Shows over everything else while a photo of the list is open. */
export function PhotoViewer({ photos, closeLabel }: { photos: Photos; closeLabel?: string }) {
  const { items, index } = useStore(photos.store);
  return (
    <MediaLightbox
      items={items}
      index={index}
      closeLabel={closeLabel}
      onIndexChange={photos.turnTo}
      onClose={photos.close}
      onDownload={(item) => void photos.save(item)}
    />
  );
}
