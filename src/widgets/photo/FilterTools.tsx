/*
 * Offers filter presets with small previews, and sliders for brightness, contrast and saturation.
 * A preset is a finished edit and goes to `onEdit` at once. A slider sends each value on the way
 * to `onChange` and calls `onRelease` when the pointer or key is let go or the focus leaves.
 */
import { useMemo } from 'react';
import { Slider } from '../fields/Slider';
import css from './PhotoTools.module.css';
import { type Picture, renderBaseToCanvas } from './renderPhoto';
import { DEFAULT_SNAPSHOT, FILTER_PRESETS, type PhotoEditSnapshot } from './snapshot';

const THUMBNAIL_SIDE = 192;

/**
 * Values are percentages, and 100 is the middle of each range. `field` names the snapshot's
 * property that the slider reads and writes.
 */
const SLIDERS = [
  { field: 'brightness', label: 'Яркость', min: 50, max: 150 },
  { field: 'contrast', label: 'Контраст', min: 50, max: 150 },
  { field: 'saturation', label: 'Насыщ.', min: 0, max: 200 },
] as const;

interface FilterToolsProps {
  picture: Picture;
  snapshot: PhotoEditSnapshot;
  onEdit: (snapshot: PhotoEditSnapshot) => void;
  onChange: (live: PhotoEditSnapshot) => void;
  onRelease: () => void;
}

export function FilterTools({ picture, snapshot, onEdit, onChange, onRelease }: FilterToolsProps) {
  // Taken out one by one to serve as dependencies: the snapshot is a new object after each slider
  // move and would cause a new drawing every time.
  const { rotation, flipH, flipV } = snapshot;
  // One thumbnail serves all presets, since each `img` puts its own CSS filter over it. It is
  // drawn again only for another picture, turn or mirroring.
  const thumbnail = useMemo(() => {
    const canvas = document.createElement('canvas');
    // All else comes from the default snapshot, so the chosen filter and the slider values don't
    // get into the previews, where each preset must be seen by itself.
    renderBaseToCanvas(picture, { ...DEFAULT_SNAPSHOT, rotation, flipH, flipV }, canvas, THUMBNAIL_SIDE);
    return canvas.toDataURL('image/jpeg');
  }, [picture, rotation, flipH, flipV]);

  return (
    <>
      <div className={css.filters}>
        {FILTER_PRESETS.map(({ id, label, filter }) => (
          <button
            key={id}
            type="button"
            aria-pressed={snapshot.filterId === id}
            onClick={() => onEdit({ ...snapshot, filterId: id })}
          >
            <span>
              <img src={thumbnail} alt="" style={{ filter }} />
            </span>
            {label}
          </button>
        ))}
      </div>
      <div className={css.tune}>
        {SLIDERS.map(({ field, label, min, max }) => (
          <div key={field}>
            <span aria-hidden="true">
              {label} ({snapshot[field]}%)
            </span>
            <Slider
              label={label}
              valueText={`${snapshot[field]}%`}
              min={min}
              max={max}
              value={snapshot[field]}
              onChange={(value) => onChange({ ...snapshot, [field]: value })}
              onPointerUp={onRelease}
              onKeyUp={onRelease}
              onBlur={onRelease}
            />
          </div>
        ))}
      </div>
    </>
  );
}
