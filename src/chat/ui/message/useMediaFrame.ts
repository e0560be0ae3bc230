import { type CSSProperties, useState } from 'react';
import type { Message } from '../../../../protocol/records';
import type { PictureSize, PictureSizes } from '../../files/pictureSizes';

/** Reserved until the real size is known. */
const DEFAULT_SIZE: PictureSize = { width: 240, height: 180 };

interface MediaFrame {
  isMeasured: boolean;
  style: CSSProperties;
  setSize(size: PictureSize): void;
}

/** The box of a picture or video in its bubble. It keeps its size while the file is closed, so the list doesn't jump. */
export function useMediaFrame(sizes: PictureSizes, message: Message): MediaFrame {
  const [size, setSize] = useState(() => sizes.get(message));
  const { width, height } = size ?? DEFAULT_SIZE;
  return {
    isMeasured: size !== undefined,
    // Narrower where its height is limited, so that it keeps its shape.
    style: {
      width: `min(${width}px, var(--qel-media-max-height) * ${width / height})`,
      aspectRatio: `${width} / ${height}`,
    },
    setSize: (measured) => {
      sizes.set(message, measured);
      if (measured.width !== size?.width || measured.height !== size.height) setSize(measured);
    },
  };
}
