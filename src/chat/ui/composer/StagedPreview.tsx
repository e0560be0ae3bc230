import { FileText } from 'lucide-react';
import { type ReactNode, useContext, useEffect, useState } from 'react';
import { createSvgAddress } from '../../../core/crypto/fileTypes';
import { isAbortError } from '../../../core/failure';
import { BoundedImage } from '../../../widgets/kit/BoundedImage';
import { Icon } from '../../../widgets/kit/Icon';
import { isSvgFile } from '../../../widgets/photo/imageFormat';
import { shrinkPicture } from '../../../widgets/photo/shrinkPicture';
import type { StagedAttachment } from '../../writing/staging';
import { NearContext } from '../MessageRows';

/** In px of the copy: a tile has 48, and a phone draws each with three of its own. */
const SIDE = 144;

interface PreviewProps {
  file: File;
  fallback: ReactNode;
}

/** Somebody may have chosen 300 photos of a phone: what is out of sight costs nothing. */
export function StagedPreview({ entry: { file, isImage } }: { entry: StagedAttachment }) {
  const isNear = useContext(NearContext);
  const sign = <Icon of={FileText} size={20} />;
  if (!isImage) return sign;
  // Neither a drawing nor an animation can be copied.
  const isWhole = isSvgFile(file) || file.type === 'image/gif';
  if (isWhole) return isNear && <WholePicture file={file} fallback={sign} />;
  return <SmallCopy file={file} isNear={isNear} fallback={sign} />;
}

function SmallCopy({ file, isNear, fallback }: PreviewProps & { isNear: boolean }) {
  /** Null for what can't be shown. */
  const [made, setMade] = useState<{ file: File; copy: string | null }>();
  const isDone = made?.file === file;

  useEffect(() => {
    if (!isNear || isDone) return undefined;
    const work = new AbortController();
    const show = (copy: string | null) => setMade({ file, copy });
    shrinkPicture(file, SIDE, work.signal).then(show, (error) => isAbortError(error) || show(null));
    return () => work.abort();
  }, [file, isNear, isDone]);

  if (!isDone) return null;
  return made.copy ? <img src={made.copy} alt="" className="qel-picture-ground" /> : fallback;
}

/** One's own file may be a stranger's picture, saved from a chat: it shows here if it would show there. */
function WholePicture({ file, fallback }: PreviewProps) {
  const [address, setAddress] = useState<string | null>(null);
  const [brokenAddress, setBrokenAddress] = useState<string>();

  useEffect(() => {
    let isOpen = true;
    const opening = isSvgFile(file)
      ? createSvgAddress(file, 'image/svg+xml').catch(() => null)
      : Promise.resolve(URL.createObjectURL(file));
    void opening.then((opened) => isOpen && setAddress(opened));
    return () => {
      isOpen = false;
      void opening.then((opened) => opened && URL.revokeObjectURL(opened));
    };
  }, [file]);

  if (!address || address === brokenAddress) return fallback;
  return (
    <BoundedImage
      src={address}
      alt=""
      className="qel-picture-ground"
      fallback={fallback}
      onError={() => setBrokenAddress(address)}
    />
  );
}
