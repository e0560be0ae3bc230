/*
 * Offers the proportions of the crop, quarter turns and mirroring. Nothing is changed in place:
 * each press works out a whole new snapshot from the current one and passes it to `onEdit`. The
 * picture itself is needed only for its size, which the proportions depend on.
 */
import {
  CaretsToAxisDashedHorizontal,
  CaretsToAxisDashedVertical,
  RotateCcwSquare,
  RotateCwSquare,
} from 'lucide-react';
import { useState } from 'react';
import { Segments } from '../fields/Segments';
import { IconButton } from '../kit/IconButton';
import { applyAspectPreset, shownAspect } from './crop';
import { turnedSize } from './measures';
import css from './PhotoTools.module.css';
import type { Picture } from './renderPhoto';
import { ASPECT_PRESETS, type AspectId, type PhotoEditSnapshot } from './snapshot';
import { mirrorPicture, turnPicture } from './turning';

/**
 * Built once, outside the component, as the presets don't change while the page runs.
 */
const ASPECTS = ASPECT_PRESETS.map(({ id, label }) => ({ value: id, label }));

interface CropToolsProps {
  picture: Picture;
  snapshot: PhotoEditSnapshot;
  onEdit: (snapshot: PhotoEditSnapshot) => void;
}

export function CropTools({ picture, snapshot, onEdit }: CropToolsProps) {
  // Remembers which button was pressed, while the snapshot holds the crop. It goes back to `free`
  // whenever these tools are mounted again, for example after a change of tab, so `shownAspect`
  // gets the crop and the frame as well and isn't left with the press alone.
  const [pressed, setPressed] = useState<AspectId>('free');
  // The size with the rotation taken into account. Both the choosing and the showing of
  // proportions must use this same frame, or the marked button would not fit the crop that was
  // made.
  const frame = turnedSize(picture, snapshot.rotation);
  const choose = (aspect: AspectId) => {
    setPressed(aspect);
    onEdit(applyAspectPreset(snapshot, aspect, frame));
  };

  return (
    <>
      <Segments
        label="Пропорции"
        segments={ASPECTS}
        value={shownAspect(snapshot.crop, frame, pressed)}
        onChange={choose}
        fit="free"
      />
      <div className={css.keys}>
        <IconButton
          look="raised"
          icon={RotateCcwSquare}
          label="Повернуть влево"
          data-qel-photo-rotate-left="true"
          onClick={() => onEdit(turnPicture(snapshot, 'left'))}
        />
        <IconButton
          look="raised"
          icon={RotateCwSquare}
          label="Повернуть вправо"
          data-qel-photo-rotate-right="true"
          onClick={() => onEdit(turnPicture(snapshot, 'right'))}
        />
        <IconButton
          look="raised"
          icon={CaretsToAxisDashedVertical}
          label="Отразить горизонтально"
          onClick={() => onEdit(mirrorPicture(snapshot, 'horizontal'))}
        />
        <IconButton
          look="raised"
          icon={CaretsToAxisDashedHorizontal}
          label="Отразить вертикально"
          onClick={() => onEdit(mirrorPicture(snapshot, 'vertical'))}
        />
      </div>
    </>
  );
}
