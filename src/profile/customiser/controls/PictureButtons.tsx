/*
 * Two buttons for a picture slot that share the `uploading` flag: during an upload one turns busy
 * and changes its text, the other is disabled.
 */
import { type LucideIcon, Trash2 } from 'lucide-react';
import { Button } from '../../../widgets/kit/Button';
import css from './PictureButtons.module.css';

interface PictureButtonProps {
  /**
   * `undefined` counts as not uploading.
   */
  uploading: boolean | undefined;
  /**
   * Called through an arrow function, so the click event never reaches the caller's handler.
   */
  onPress: () => void;
  children: string;
}

export function UploadButton({ uploading, onPress, children, ...rest }: PictureButtonProps & { icon: LucideIcon }) {
  return (
    <Button {...rest} className={css.button} busy={uploading} onClick={() => onPress()}>
      {uploading ? 'Загрузка...' : children}
    </Button>
  );
}

export function RemoveButton({ uploading, onPress, children }: PictureButtonProps) {
  return (
    <Button look="danger" icon={Trash2} className={css.button} disabled={uploading} onClick={() => onPress()}>
      {children}
    </Button>
  );
}
