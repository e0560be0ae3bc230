/*
 * Shows a picture message in a frame whose size is reserved before the file arrives. Until the
 * file is ready the frame holds `FileState`; then it holds the image, which opens on a tap, and a
 * save button beside it. The loaded image reports its real size to `useMediaFrame`, while a
 * decoding error replaces the whole body with the caller's `fallback`.
 */
import { Download } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { Message } from '../../../../protocol/records';
import { excerptFileName } from '../../../core/tools/excerpt';
import { BoundedImage } from '../../../widgets/kit/BoundedImage';
import { classes } from '../../../widgets/kit/classes';
import { IconButton } from '../../../widgets/kit/IconButton';
import type { PictureSizes } from '../../files/pictureSizes';
import type { AttachmentView } from '../useAttachment';
import { useMessagePolicy } from '../useChat';
import { FileState } from './FileState';
import { MessageMeta } from './MessageMeta';
import css from './PictureBody.module.css';
import { useMediaFrame } from './useMediaFrame';

interface PictureBodyProps {
  message: Message;
  isOwn: boolean;
  file: AttachmentView;
  sizes: PictureSizes;
  /** Draws the time on the picture. */
  showsMeta: boolean;
  /** Shown for formats that this browser can't decode. */
  fallback: ReactNode;
  onOpen: () => void;
  onSave: () => void;
}

export function PictureBody({ message, isOwn, file, sizes, showsMeta, fallback, onOpen, onSave }: PictureBodyProps) {
  const { metaInsidePicture } = useMessagePolicy();
  const frame = useMediaFrame(sizes, message);
  // Nothing sets this back to false, so the fallback stays until the component is mounted anew.
  const [isUnsupported, setUnsupported] = useState(false);
  // Must stay below the hooks: the flag flips between renders, and React needs the same hooks in
  // each.
  if (isUnsupported) return fallback;

  // `setSize` also stores the size in `sizes`, where a later mount finds it. An unmeasured picture
  // starts in the 240 by 180 frame; if it turns out to be 1200 by 800, the ratio becomes 1.5 and
  // the width at most 1200px or 1.5 times the height limit, whichever is smaller.
  const measure = (picture: HTMLImageElement) =>
    frame.setSize({ width: picture.naturalWidth, height: picture.naturalHeight });
  return (
    <div className={classes(css.frame, message.text && css.captioned)} style={frame.style} data-media-frame>
      {file.phase !== 'ready' ? (
        <FileState message={message} file={file} />
      ) : (
        <>
          <button type="button" className={css.picture} onClick={onOpen}>
            <BoundedImage
              src={file.url}
              alt={excerptFileName(message.fileName) || 'Фото'}
              className={classes('qel-picture-ground', frame.isMeasured && css.shown)}
              draggable={false}
              onLoad={measure}
              onError={() => setUnsupported(true)}
              fallback={<span className={css.tooLarge}>Открыть большое фото</span>}
            />
          </button>
          <IconButton
            icon={Download}
            label="Скачать фото"
            size="small"
            className={classes(css.save, metaInsidePicture && css.saveAtLeft)}
            onClick={onSave}
          />
        </>
      )}
      {showsMeta && <MessageMeta message={message} isOwn={isOwn} className={css.meta} />}
    </div>
  );
}
