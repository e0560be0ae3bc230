import type { ChangeEvent, ComponentProps } from 'react';

/** At least one. */
export type PickedFiles = [File, ...File[]];

interface FilePickerProps extends Pick<ComponentProps<'input'>, 'ref' | 'accept' | 'multiple'> {
  onFiles: (files: PickedFiles) => void;
}

/** A hidden input: its `click()` opens the device's file dialog. */
export function FilePicker({ onFiles, ...input }: FilePickerProps) {
  const take = ({ currentTarget }: ChangeEvent<HTMLInputElement>) => {
    const [first, ...others] = currentTarget.files ?? [];
    // Otherwise choosing the same file again would fire no event.
    currentTarget.value = '';
    if (first) onFiles([first, ...others]);
  };
  return <input {...input} type="file" hidden onChange={take} />;
}
