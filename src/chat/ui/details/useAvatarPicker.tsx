import { type ReactNode, useRef } from 'react';
import { haptic } from '../../../core/native/haptic';

/** A hidden file input for the room's picture, and the function that opens it. */
export function useAvatarPicker(upload: (picture: File) => unknown): [picker: ReactNode, open: () => void] {
  const input = useRef<HTMLInputElement>(null);
  const picker = (
    <input
      ref={input}
      type="file"
      accept="image/*,.gif"
      hidden
      onChange={({ currentTarget }) => {
        const [picture] = currentTarget.files ?? [];
        // The same picture can be chosen again.
        currentTarget.value = '';
        if (!picture) return;
        haptic();
        upload(picture);
      }}
    />
  );
  return [picker, () => input.current?.click()];
}
