import { type ReactNode, useRef } from 'react';
import { haptic } from '../../../core/native/haptic';
import { FilePicker, type PickedFiles } from '../../../widgets/kit/FilePicker';

/** A hidden file input for the room's picture, and the function that opens it. */
export function useAvatarPicker(upload: (picture: File) => unknown): [picker: ReactNode, open: () => void] {
  const input = useRef<HTMLInputElement>(null);
  const take = ([picture]: PickedFiles) => {
    haptic();
    upload(picture);
  };
  const picker = <FilePicker ref={input} accept="image/*,.gif" onFiles={take} />;
  return [picker, () => input.current?.click()];
}
