import { useStore } from 'zustand';
import { excerpt } from '../../core/tools/excerpt';
import { lazyComponent, useLazyComponent } from '../../widgets/kit/lazyComponent';
import { showNotice } from '../../widgets/notices/notices';
import type { StickerOffer } from '../files/stickerOffer';

const saveForm = lazyComponent(async () => (await import('../../stickers/save/SaveStickerModal')).SaveStickerModal);

/** Open while a sticker of the room is offered for saving. */
export function SaveStickerDialog({ offer }: { offer: StickerOffer }) {
  const offered = useStore(offer.store);
  const SaveStickerModal = useLazyComponent(saveForm, offered !== null, offer.close);
  if (!offered || !SaveStickerModal) return null;

  const { message, file, packName } = offered;
  // A copy may be finished long after another sticker was offered.
  const close = () => offer.store.getState() === offered && offer.close();
  return (
    <SaveStickerModal
      key={message.id}
      stickerUrl={file.url}
      fileName={message.fileName}
      fileMime={message.fileMime}
      keptName={packName}
      onClose={close}
      onSaved={(name) => {
        // Also when the room was left meanwhile: on return it would offer the same again.
        close();
        showNotice(`Стикер добавлен в «${excerpt(name)}»`, 'success');
      }}
    />
  );
}
