/*
 * Hands the chosen files to the staging tray with haptic feedback, while `ref` and `accept` go on
 * to `FilePicker` unchanged.
 */
import type { Ref } from 'react';
import { haptic } from '../../../core/native/haptic';
import { FilePicker } from '../../../widgets/kit/FilePicker';
import type { Transfers } from '../../writing/transfers';

interface FileChooserProps {
  transfers: Transfers;
  ref: Ref<HTMLInputElement>;
  accept?: string;
  onChosen?: () => void;
}

/** Stages what is chosen. */
export function FileChooser({ transfers, onChosen, ...picker }: FileChooserProps) {
  const stage = (files: File[]) => {
    haptic();
    transfers.stageAttachments(files);
    // Comes after the handover, so the caller can close its menu then.
    onChosen?.();
  };
  return <FilePicker {...picker} multiple onFiles={stage} />;
}
