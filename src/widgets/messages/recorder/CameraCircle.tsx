/*
 * Shows the live camera picture in a circle, with the side in use, a button to switch sides and
 * any notice about the camera. The picture comes from elements that the SquareVideo owns, while
 * the rest is drawn from the recorder's state. The ring follows the elapsed time and appears only
 * during recording.
 */
import { SwitchCamera } from 'lucide-react';
import { useLayoutEffect, useRef } from 'react';
import { IconButton } from '../../kit/IconButton';
import { Spinner } from '../../kit/Spinner';
import { ProgressRing } from '../voice/ProgressRing';
import css from './CameraCircle.module.css';
import { readTimeScale } from './noteLength';
import { possibleSteps, type RecorderState } from './recorderState';
import type { SquareVideo } from './squareVideo';

interface CameraCircleProps {
  video: SquareVideo;
  state: RecorderState;
  elapsed: number;
  onSwitch: () => void;
}

/** What the camera sees, as it is going to be recorded. */
export function CameraCircle({ video, state, elapsed, onSwitch }: CameraCircleProps) {
  const { phase, facing, isSwitching, cameraNotice } = state;
  const isFront = facing === 'user';
  const place = useRef<HTMLDivElement>(null);
  // React renders the place empty, and the ready-made video and canvas are put in before the
  // browser paints. Rendering again leaves them alone; only another SquareVideo replaces them.
  useLayoutEffect(() => place.current?.replaceChildren(video.video, video.canvas), [video]);
  return (
    <>
      <div className={css.circle}>
        <div ref={place} className={css.video} />
        {phase === 'recording' && <ProgressRing size={256} radius={125} width={4} {...readTimeScale(elapsed)} />}
        {phase === 'preparing' ? (
          <Spinner size={32} />
        ) : (
          <>
            <span className={css.side}>{isFront ? 'Фронтальная' : 'Основная'}</span>
            <IconButton
              icon={SwitchCamera}
              look="raised"
              label={isFront ? 'Переключить на основную камеру' : 'Переключить на фронтальную камеру'}
              disabled={!possibleSteps(state).switchCamera}
              className={isSwitching ? css.switching : css.switch}
              onClick={onSwitch}
            />
          </>
        )}
      </div>
      {cameraNotice && (
        <p role="status" className={css.notice}>
          {cameraNotice}
        </p>
      )}
    </>
  );
}
