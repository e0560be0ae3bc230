import type { ChangeEvent, Ref } from 'react';
import { haptic } from '../../../core/native/haptic';
import type { Transfers } from '../../writing/transfers';

interface FileChooserProps {
  transfers: Transfers;
  /** Its `click()` opens the device's file dialog. */
  ref: Ref<HTMLInputElement>;
  accept?: string;
}

/** A hidden file input that stages what is chosen. */
export function FileChooser({ transfers, ref, accept }: FileChooserProps) {
  const stage = ({ currentTarget }: ChangeEvent<HTMLInputElement>) => {
    if (currentTarget.files?.length) haptic();
    transfers.stageAttachments(currentTarget.files ?? []);
    // Otherwise choosing the same file again fires no event.
    currentTarget.value = '';
  };

  return <input ref={ref} type="file" accept={accept} multiple hidden onChange={stage} />;
}
