/*
 * Draws a sticker without a bubble frame of its own: `FileState` while the attachment isn't ready,
 * then the sticker as a button. A tap on it passes the message to `offer`, which the caller
 * supplies.
 */
import type { Message } from '../../../../protocol/records';
import { haptic } from '../../../core/native/haptic';
import { excerptFileName } from '../../../core/tools/excerpt';
import { StickerMedia } from '../../../stickers/element/StickerMedia';
import type { StickerOffer } from '../../files/stickerOffer';
import type { AttachmentView } from '../useAttachment';
import { useMessagePolicy } from '../useChat';
import { FileState } from './FileState';
import css from './StickerBody.module.css';

interface StickerBodyProps {
  message: Message;
  file: AttachmentView;
  offer: StickerOffer;
}

/** Has its full size before the file is there, so that the list doesn't jump. */
export function StickerBody({ message, file, offer }: StickerBodyProps) {
  const { stickerHint } = useMessagePolicy();
  // The placeholder and the button share `css.sticker`, which is what keeps the size equal across
  // the switch; change both together. `file.url` exists only after this return.
  if (file.phase !== 'ready') {
    return (
      <div className={css.sticker}>
        <FileState message={message} file={file} />
      </div>
    );
  }

  const { fileName, fileMime } = message;
  const offerToSave = () => {
    haptic();
    void offer.show(message);
  };
  return (
    <button type="button" className={css.sticker} aria-label="Стикер" title={stickerHint} onClick={offerToSave}>
      <StickerMedia
        src={file.url}
        mimeType={fileMime}
        fileName={fileName}
        alt={excerptFileName(fileName)}
        loading="eager"
      />
    </button>
  );
}
