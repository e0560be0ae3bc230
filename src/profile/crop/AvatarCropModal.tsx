import { AnimatedPictureDialog } from './AnimatedPictureDialog';
import type { PendingCropImage } from './readFileForCrop';
import { StillPictureDialog } from './StillPictureDialog';

export interface AvatarCropModalProps {
  pending: PendingCropImage;
  onCancel: () => void;
  /** Gets the PNG cut from a still picture, or an animated file as it is. The caller closes the dialog. */
  onConfirm: (result: Blob, original: File) => void;
}

/** The step between picking an avatar or a banner and uploading it. Open for as long as it is mounted. */
export function AvatarCropModal(props: AvatarCropModalProps) {
  const { src, aspect, isGif, isAnimatedWebp } = props.pending;
  const PictureDialog = isGif || isAnimatedWebp ? AnimatedPictureDialog : StillPictureDialog;
  return <PictureDialog key={aspect + src} {...props} />;
}
