/*
 * Lets a person choose, front or back, the camera for calls and the one for video circles. Both
 * rows are the same component, given one function to read the choice and one to write it, so it
 * needn't know where either is kept.
 */
import { useState } from 'react';
import type { CameraFacing } from '../../devices/cameras';
import { chosenDevices, getDefaultCircleCamera, setDefaultCircleCamera } from '../../devices/chosenDevices';
import { Segments } from '../../widgets/fields/Segments';
import { Card } from '../../widgets/kit/Card';
import css from './AudioSettings.module.css';

const CAMERAS = [
  { value: 'user', label: 'Фронтальная' },
  { value: 'environment', label: 'Основная (задняя)' },
] as const;

export function CameraCard() {
  return (
    <Card>
      <h3>Камера по умолчанию</h3>
      <div className={css.cameras}>
        <CameraChoice
          label="Для звонков"
          read={() => chosenDevices.getState().callCamera}
          write={(callCamera) => chosenDevices.set({ callCamera })}
          data-qel-default-cam-calls="true"
        />
        <CameraChoice
          label="Для видео-кружочков"
          read={getDefaultCircleCamera}
          write={setDefaultCircleCamera}
          data-qel-default-cam-circles="true"
        />
      </div>
    </Card>
  );
}

interface CameraChoiceProps {
  label: string;
  read: () => CameraFacing;
  write: (facing: CameraFacing) => void;
}

function CameraChoice({ label, read, write, ...attributes }: CameraChoiceProps) {
  // React calls `read` once, when the row mounts, and the row follows only its own clicks after
  // that. That is why `choose` sets this state as well as writing: without it the mark would stay
  // on the old camera.
  const [facing, setFacing] = useState(read);
  const choose = (next: CameraFacing) => {
    setFacing(next);
    write(next);
  };
  return (
    <div {...attributes}>
      <p>{label}</p>
      <Segments label={label} segments={CAMERAS} value={facing} onChange={choose} mark="data-facing" />
    </div>
  );
}
