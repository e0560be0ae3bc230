/*
 * Draws a photo as a tile that opens it, or as whatever can be offered instead. `Photo` follows
 * the phase of its attachment: a ready file is shown, or offered for saving if the browser
 * rejected it, and any other gives a placeholder or a load button. It is a child of `WhenSeen`, so
 * its state lasts only as long as that keeps it mounted.
 */
import { Download, Image, ImageOff } from 'lucide-react';
import { useState } from 'react';
import { haptic } from '../../../core/native/haptic';
import { excerpt, excerptFileName } from '../../../core/tools/excerpt';
import { inferMediaMime } from '../../../core/transfer/mediaTypes';
import { BoundedImage } from '../../../widgets/kit/BoundedImage';
import { Icon } from '../../../widgets/kit/Icon';
import { useAttachment } from '../useAttachment';
import { WhenSeen } from '../WhenSeen';
import { isForTap, loadAction, percentOf, type SharedItemProps } from './SharedItem';
import itemCss from './SharedItem.module.css';
import css from './SharedPhoto.module.css';

export function SharedPhoto(props: SharedItemProps) {
  return (
    <WhenSeen className={css.tile}>
      <Photo {...props} />
    </WhenSeen>
  );
}

function Photo({ message, conversation, wording }: SharedItemProps) {
  const file = useAttachment(conversation, message);
  // An offered file brings its own size, which the button then shows in place of the message's.
  const fileSize = file.phase === 'offered' ? file.size : message.fileSize;
  const fileName = excerptFileName(message.fileName);
  // Keeps the url that failed and not a mere flag, so a file that later comes under another url is
  // tried again.
  const [brokenUrl, setBrokenUrl] = useState<string>();

  // Has to come before the general `ready` case, which would draw the same broken image again.
  if (file.phase === 'ready' && file.url === brokenUrl) {
    const save = () => void conversation.attachments.downloadAttachment(message);
    return (
      <button type="button" className={css.load} aria-label={`Скачать фото ${fileName}`} onClick={save}>
        <Icon of={ImageOff} size={20} />
        Не открывается
      </button>
    );
  }
  if (file.phase === 'ready') {
    const open = () => {
      haptic();
      conversation.media.photos.show(message);
    };
    // Until the browser has decoded the pictures, a screenful of light grounds would flash. Photos need none.
    const isOpaque = inferMediaMime(message.fileName, message.fileMime) === 'image/jpeg';
    return (
      <button type="button" aria-label={excerpt(wording.photoLabel(message))} onClick={open}>
        <BoundedImage
          src={file.url}
          alt={fileName || 'Фото'}
          className={isOpaque ? undefined : 'qel-picture-ground'}
          decoding="async"
          draggable={false}
          onError={() => setBrokenUrl(file.url)}
          fallback={
            <span className={css.load}>
              <Icon of={Image} size={20} />
              Большое фото
            </span>
          }
        />
      </button>
    );
  }
  // Photos that need a tap go on to the button below; the placeholder would leave no way to load
  // them.
  if (wording.placeholder && !isForTap(file)) return <p className={itemCss.placeholder}>{wording.placeholder}</p>;
  // No action means that the file is on its way: the button is disabled and shows the rounded
  // progress, 41.6 as 42%.
  const load = loadAction(file, () => void conversation.attachments.loadAttachmentOnTap(message, 'details'));
  return (
    <button
      type="button"
      className={css.load}
      aria-label={`Загрузить фото ${fileName}`}
      disabled={!load}
      onClick={load}
    >
      {load && <Icon of={Download} size={20} />}
      {load ? wording.formatSize(fileSize) : `${percentOf(file)}%`}
    </button>
  );
}
