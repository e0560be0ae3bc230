import type { CameraFacing } from '../../../devices/cameras';
import type { RecordedNote } from './recordedNote';

export interface RecorderState {
  phase: 'preparing' | 'ready' | 'recording' | 'preview';
  /** Why nothing can be recorded, until the next try. */
  error: string | null;
  facing: CameraFacing;
  isSwitching: boolean;
  cameraNotice: string | null;
  /** In the preview. */
  note: RecordedNote | null;
}

export function openingRecorder(facing: CameraFacing): RecorderState {
  return { phase: 'preparing', error: null, facing, isSwitching: false, cameraNotice: null, note: null };
}

/** Something would be lost without the recorder: a recording that runs, or the one in the preview. */
export function hasRecording({ phase, error }: RecorderState): boolean {
  return !error && (phase === 'recording' || phase === 'preview');
}

/** What can be asked of the recorder now. While cameras change, a recording can't end: its last picture would stand still. */
export function possibleSteps({ phase, error, isSwitching }: RecorderState) {
  const isFree = !error && !isSwitching;
  return {
    start: isFree && phase === 'ready',
    stop: isFree && phase === 'recording',
    switchCamera: isFree && (phase === 'ready' || phase === 'recording'),
  };
}
