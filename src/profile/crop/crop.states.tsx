/*
 * Small demo states that open `AvatarCropModal` on generated files: a striped picture at both
 * aspects, a GIF, and plain text named as a PNG. A click runs `pick`, then `readFileForCrop`, and
 * the result held in `pending` is what mounts the modal.
 */
import { useState } from 'react';
import { showStates } from '../../widgets/gallery/states';
import { Button } from '../../widgets/kit/Button';
import { buildGif } from '../gif/testing/buildGif';
import { AvatarCropModal } from './AvatarCropModal';
import { type CropAspect, type PendingCropImage, readFileForCrop } from './readFileForCrop';
import { stripedPicture } from './testing/stripedPicture';

const gif = () => new File([buildGif({ width: 2, height: 2, frames: [{ pixels: [0, 1, 2, 3] }] })], 'cat.gif');

/**
 * `pick` may return a file or a promise of one, since `await` takes both. If `readFileForCrop`
 * throws, `setPending` isn't reached and the modal stays closed.
 */
function Opener({ pick, aspect }: { pick: () => File | Promise<File>; aspect: CropAspect }) {
  const [pending, setPending] = useState<PendingCropImage | null>(null);
  // Cancel and confirm both end here, so a confirmed crop is dropped.
  const close = () => setPending(null);
  return (
    <>
      <Button onClick={async () => setPending(await readFileForCrop(await pick(), aspect))}>Открыть</Button>
      {pending && <AvatarCropModal pending={pending} onCancel={close} onConfirm={close} />}
    </>
  );
}

export default showStates('Кадрирование', {
  Аватарка: () => <Opener pick={stripedPicture} aspect="1:1" />,
  Шапка: () => <Opener pick={stripedPicture} aspect="16:9" />,
  GIF: () => <Opener pick={gif} aspect="1:1" />,
  Ошибка: () => <Opener pick={() => new File(['text'], 'photo.png')} aspect="1:1" />,
});
