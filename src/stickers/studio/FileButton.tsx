import { type ChangeEvent, useRef } from 'react';
import { Button, type ButtonProps } from '../../widgets/kit/Button';

interface FileButtonProps extends ButtonProps {
  accept: string;
  inputMarker?: `data-qel-${string}`;
  /** Never called without a file. */
  onFiles: (files: File[]) => void;
}

export function FileButton({ accept, inputMarker, onFiles, ...button }: FileButtonProps) {
  const input = useRef<HTMLInputElement>(null);

  const take = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const files = [...(target.files ?? [])];
    // Otherwise the same files could not be chosen again.
    target.value = '';
    if (files.length > 0) onFiles(files);
  };

  return (
    <>
      <input
        ref={input}
        type="file"
        hidden
        multiple
        accept={accept}
        onChange={take}
        {...(inputMarker && { [inputMarker]: 'true' })}
      />
      <Button {...button} onClick={() => input.current?.click()} />
    </>
  );
}
