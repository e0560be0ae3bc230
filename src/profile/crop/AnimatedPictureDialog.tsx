/*
 * Previews an animated GIF or WebP and hands over the untouched file. The image element itself
 * tells whether the browser can decode the file: its load and error events move the state that
 * `CropDialog` turns into an enabled button or an error line.
 */
import { Sparkles } from 'lucide-react';
import { useState } from 'react';
import type { AvatarCropModalProps } from './AvatarCropModal';
import { CropDialog } from './CropDialog';
import css from './crop.module.css';

const TITLES = {
  GIF: { '1:1': 'Анимированная GIF-аватарка', '16:9': 'GIF для шапки 16:9' },
  WebP: { '1:1': 'Анимированный WebP-аватар', '16:9': 'WebP для шапки 16:9' },
};

/** An animated picture is only shown and passed on whole: a canvas would keep a single frame of it. */
export function AnimatedPictureDialog({ pending, onCancel, onConfirm }: AvatarCropModalProps) {
  const { src, file, aspect, isGif } = pending;
  // Starts at `loading` for each picture, since `AvatarCropModal` gives the dialog a key made of
  // the aspect and the address.
  const [state, setState] = useState<'loading' | 'loaded' | 'broken'>('loading');
  const format = isGif ? 'GIF' : 'WebP';

  // `onConfirm` gets the same file as result and as original, because nothing is cut.
  return (
    <CropDialog
      title={TITLES[format][aspect]}
      icon={Sparkles}
      confirmLabel="Установить"
      isBroken={state === 'broken'}
      isReady={state === 'loaded'}
      onCancel={onCancel}
      onConfirm={() => onConfirm(file, file)}
    >
      <p className={css.badge}>Анимированный {format} — обрезка не требуется</p>
      <img
        src={src}
        alt={`Предпросмотр ${format}`}
        className={aspect === '16:9' ? css.wholeBanner : css.wholeAvatar}
        draggable={false}
        onLoad={() => setState('loaded')}
        onError={() => setState('broken')}
      />
      <p className={css.hint}>Анимация {format} полностью сохранится без потери кадров</p>
    </CropDialog>
  );
}
