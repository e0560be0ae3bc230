import { useState } from 'react';
import { Segments } from '../../widgets/fields/Segments';
import { Card } from '../../widgets/kit/Card';
import { getDefaultCircleCamera, setDefaultCircleCamera } from '../../widgets/messages/recorder/circleCamera';
import { audioPreferences, type CameraFacing } from '../preferences';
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
          read={() => audioPreferences.getState().camera}
          write={(camera) => audioPreferences.set({ camera })}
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
