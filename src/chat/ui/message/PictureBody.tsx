import { Download } from 'lucide-react';
import { type ReactNode, type SyntheticEvent, useState } from 'react';
import type { Message } from '../../../../protocol/records';
import { excerpt } from '../../../core/excerpt';
import { IconButton } from '../../../widgets/kit/IconButton';
import type { Attachments } from '../../files/attachments';
import type { AttachmentView } from '../useAttachment';
import { FileState } from './FileState';
import css from './PictureBody.module.css';
import { placeFor } from './pictureFrame';

interface PictureBodyProps {
  message: Message;
  file: AttachmentView;
  sizes: Attachments['sizes'];
  /** For formats that this browser doesn't know. */
  instead: ReactNode;
  onOpen: () => void;
  onSave: () => void;
}

export function PictureBody({ message, file, sizes, instead, onOpen, onSave }: PictureBodyProps) {
  const [size, setSize] = useState(() => sizes.get(message.id));
  const [isUnknown, setUnknown] = useState(false);
  if (isUnknown) return instead;

  const measure = ({
    currentTarget: { naturalWidth: width, naturalHeight: height },
  }: SyntheticEvent<HTMLImageElement>) => {
    sizes.set(message.id, { width, height });
    setSize({ width, height });
  };
  return (
    <div className={css.frame} style={placeFor(size)}>
      {file.phase !== 'ready' ? (
        <FileState file={file} />
      ) : (
        <>
          <button type="button" className={css.picture} onClick={onOpen}>
            <img
              src={file.url}
              alt={excerpt(message.fileName) || 'Фото'}
              className={size && css.shown}
              draggable={false}
              onLoad={size ? undefined : measure}
              onError={() => setUnknown(true)}
            />
          </button>
          <IconButton icon={Download} label="Скачать фото" size="small" className={css.save} onClick={onSave} />
        </>
      )}
    </div>
  );
}
