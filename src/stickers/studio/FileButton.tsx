/*
 * Joins a button with a file picker: a press on the button clicks the picker through a ref, and
 * the chosen files go to `onFiles`.
 */
import { useRef } from 'react';
import { Button, type ButtonProps } from '../../widgets/kit/Button';
import { FilePicker } from '../../widgets/kit/FilePicker';

/**
 * An `onClick` passed in has no effect, since the button's own comes after the spread.
 */
interface FileButtonProps extends ButtonProps {
  accept: string;
  inputMarker?: `data-qel-${string}`;
  onFiles: (files: File[]) => void;
}

export function FileButton({ accept, inputMarker, onFiles, ...button }: FileButtonProps) {
  const input = useRef<HTMLInputElement>(null);
  return (
    <>
      <FilePicker
        ref={input}
        multiple
        accept={accept}
        onFiles={onFiles}
        {...(inputMarker && { [inputMarker]: 'true' })}
      />
      <Button {...button} onClick={() => input.current?.click()} />
    </>
  );
}
