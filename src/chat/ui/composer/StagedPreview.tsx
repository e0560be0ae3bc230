import { FileText } from 'lucide-react';
import { useEffect, useState } from 'react';
import { createSvgAddress } from '../../../core/crypto/fileTypes';
import { BoundedImage } from '../../../widgets/kit/BoundedImage';
import { Icon } from '../../../widgets/kit/Icon';
import { isSvgFile } from '../../../widgets/photo/fitForUpload';
import type { PictureSize } from '../../files/pictureSizes';
import type { StagedAttachment } from '../../writing/staging';

interface StagedPreviewProps {
  entry: StagedAttachment;
  onMeasured?: (size: PictureSize) => void;
}

/** One's own file may be a stranger's picture, saved from a chat: it shows here if it would show there. */
export function StagedPreview({ entry: { file, previewUrl }, onMeasured }: StagedPreviewProps) {
  const isDrawing = isSvgFile(file);
  const [plainDrawing, setPlainDrawing] = useState<string | null>(null);
  const [brokenSrc, setBrokenSrc] = useState<string>();

  useEffect(() => {
    if (!isDrawing) return undefined;
    let isOpen = true;
    const show = (address: string | null) => isOpen && setPlainDrawing(address);
    createSvgAddress(file, 'image/svg+xml').then(show, () => show(null));
    return () => {
      isOpen = false;
    };
  }, [file, isDrawing]);

  const src = isDrawing ? plainDrawing : previewUrl;
  const sign = <Icon of={FileText} size={20} />;
  if (!src || src === brokenSrc) return sign;
  return (
    <BoundedImage
      src={src}
      alt=""
      className="qel-picture-ground"
      fallback={sign}
      onLoad={({ naturalWidth: width, naturalHeight: height }) => onMeasured?.({ width, height })}
      onError={() => setBrokenSrc(src)}
    />
  );
}
