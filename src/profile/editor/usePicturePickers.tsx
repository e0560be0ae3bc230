/*
 * Turns a click on a control into a file dialog and hands the picked files to the editor. `pick`
 * notes the slot and clicks a hidden field; the field's `onFiles` leads to `receive`, which passes
 * gallery and background files straight on but holds an avatar or banner back for cropping. The
 * calling screen has to render `pickers`, or `pick` finds no field and does nothing.
 */
import { useRef, useState } from 'react';
import { FilePicker, type PickedFiles } from '../../widgets/kit/FilePicker';
import { showFailure } from '../../widgets/notices/notices';
import { AvatarCropModal } from '../crop/AvatarCropModal';
import { type PendingCropImage, readFileForCrop } from '../crop/readFileForCrop';
import type { ProfileEditor } from './profileEditor';

type Purpose = 'avatar' | 'banner' | 'bg' | 'gallery';

const PURPOSES = ['avatar', 'banner', 'bg', 'gallery'] as const;

const showUnreadable = (error: unknown) => showFailure(error, 'Не удалось прочитать файл');

/** The way from a pick to the editor: hidden file fields, and the crop dialog for avatar and banner. */
export function usePicturePickers(editor: ProfileEditor) {
  const fields = useRef<Partial<Record<Purpose, HTMLInputElement | null>>>({});
  // Carries the slot from the click to the later file event. Each pick overwrites it, so one
  // without a slot can't inherit the slot of the pick before.
  const requestedSlot = useRef<number>(undefined);
  const [pendingCrop, setPendingCrop] = useState<PendingCropImage | null>(null);

  const pick = (purpose: Purpose, slot?: number) => {
    requestedSlot.current = slot;
    fields.current[purpose]?.click();
  };
  const receive = (purpose: Purpose, files: PickedFiles) => {
    const [file] = files;
    if (purpose === 'gallery') void editor.addGalleryMediaFiles(files, requestedSlot.current);
    else if (purpose === 'bg') void editor.uploadCustomProfileBackground(file);
    else readFileForCrop(file, purpose === 'banner' ? '16:9' : '1:1').then(setPendingCrop, showUnreadable);
  };
  const upload = (cropped: Blob, original: File) => {
    setPendingCrop(null);
    // `pendingCrop` is still the value of this render, so its aspect can be read although the
    // state was just set to null.
    void editor.uploadCroppedAvatarOrBanner(pendingCrop?.aspect === '16:9' ? 'banner' : 'avatar', cropped, original);
  };

  const pickers = (
    <>
      {PURPOSES.map((purpose) => (
        <FilePicker
          key={purpose}
          ref={(field) => {
            fields.current[purpose] = field;
          }}
          accept="image/*,.gif"
          multiple={purpose === 'gallery' && editor.policy.uploadsBatches}
          onFiles={(files) => receive(purpose, files)}
        />
      ))}
      {pendingCrop && (
        <AvatarCropModal pending={pendingCrop} onCancel={() => setPendingCrop(null)} onConfirm={upload} />
      )}
    </>
  );
  return { pick, pickers };
}
