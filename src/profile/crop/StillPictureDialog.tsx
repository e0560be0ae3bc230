/*
 * Lets somebody choose the part of a still picture to keep, and cuts it out as a PNG. Gestures,
 * the slider and the buttons all change one `chosen` framing, which is clamped against the
 * picture's cover size and the viewport. The clamped framing drives both the preview's transform
 * and `renderCrop`, so the result matches what is seen. Nothing can be confirmed until the picture
 * has loaded and reported its size.
 */
import { RotateCcw, ZoomIn, ZoomOut } from 'lucide-react';
import { useRef, useState, useSyncExternalStore } from 'react';
import { Slider } from '../../widgets/fields/Slider';
import { IconButton } from '../../widgets/kit/IconButton';
import { useAction } from '../../widgets/notices/useAction';
import type { Size } from '../../widgets/photo/crop';
import type { AvatarCropModalProps } from './AvatarCropModal';
import { CropDialog } from './CropDialog';
import { CropViewport } from './CropViewport';
import css from './crop.module.css';
import { CENTRED, clampFraming, type Framing, getCoverSize, getViewport, MAX_ZOOM, MIN_ZOOM } from './framing';
import { renderCrop } from './renderCrop';

const BUTTON_STEP = 0.2;

export function StillPictureDialog({ pending: { src, file, aspect }, onCancel, onConfirm }: AvatarCropModalProps) {
  const picture = useRef<HTMLImageElement>(null);
  const [naturalSize, setNaturalSize] = useState<Size | null>(null);
  const [isBroken, setBroken] = useState(false);
  // Holds what was chosen under the window size of that moment. Rendering uses `framing`, which is
  // clamped again below.
  const [chosen, setChosen] = useState(CENTRED);
  const { busy, error, attempt } = useAction('inline');
  const windowWidth = useSyncExternalStore(onWindowResize, () => window.innerWidth);

  const viewport = getViewport(aspect, windowWidth);
  // Until the picture has loaded, the viewport's own size stands in for it. The image is
  // transparent for that time, so the wrong proportions don't show.
  const cover = getCoverSize(naturalSize ?? viewport, viewport);
  // The window may have changed its size since the choice.
  const framing = clampFraming(chosen, cover, viewport);
  const { zoom, x, y } = framing;

  // Works on the latest state and not on the rendered `framing`, so that two wheel events before
  // one render add up instead of the second replacing the first.
  const change = (next: (latest: Framing) => Framing) =>
    setChosen((latest) => clampFraming(next(latest), cover, viewport));
  // `wanted` may lie outside the range: a step down from zoom 1 asks for 0.8 and is clamped back
  // to 1.
  const zoomTo = (wanted: number) => change((latest) => ({ ...latest, zoom: wanted }));
  // A picture can load and still report no size. It counts as broken, since there would be nothing
  // to scale or cut.
  const measure = ({ naturalWidth: width, naturalHeight: height }: HTMLImageElement) =>
    width > 0 && height > 0 ? setNaturalSize({ width, height }) : setBroken(true);
  const apply = () =>
    attempt(async () => {
      // Cuts with the framing of the render in which the button was clicked.
      const png = picture.current && (await renderCrop(picture.current, aspect, viewport, framing));
      // The picture is gone when the dialog was cancelled meanwhile.
      if (png && picture.current) onConfirm(png, file);
    }, 'Не удалось обработать картинку');

  return (
    <CropDialog
      title={aspect === '16:9' ? 'Кадрирование шапки 16:9' : 'Выбор кружка для аватарки'}
      confirmLabel="Применить"
      isBroken={isBroken}
      isReady={naturalSize !== null && !busy}
      hasChoice={chosen.zoom !== CENTRED.zoom || chosen.x !== CENTRED.x || chosen.y !== CENTRED.y}
      error={error}
      onCancel={onCancel}
      onConfirm={apply}
    >
      <p className={css.hint}>Перемещайте фото и масштабируйте, чтобы выбрать идеальную область</p>
      <CropViewport size={viewport} isRound={aspect === '1:1'} framing={framing} onChange={change}>
        <img
          ref={picture}
          src={src}
          alt="Предпросмотр"
          className={css.picture}
          style={{ ...cover, transform: `translate(${x}px, ${y}px) scale(${zoom})`, opacity: naturalSize ? 1 : 0 }}
          draggable={false}
          onLoad={({ currentTarget }) => measure(currentTarget)}
          onError={() => setBroken(true)}
        />
      </CropViewport>
      <div className={css.zoom}>
        <IconButton icon={ZoomOut} label="Уменьшить" onClick={() => zoomTo(zoom - BUTTON_STEP)} />
        <Slider
          label="Масштаб"
          valueText={`${Math.round(zoom * 100)}%`}
          min={MIN_ZOOM}
          max={MAX_ZOOM}
          step={0.05}
          value={zoom}
          onChange={zoomTo}
        />
        <IconButton icon={ZoomIn} label="Увеличить" onClick={() => zoomTo(zoom + BUTTON_STEP)} />
        <IconButton icon={RotateCcw} label="Сбросить кадрирование" onClick={() => setChosen(CENTRED)} />
      </div>
    </CropDialog>
  );
}

/**
 * Stands outside the component to stay the same function, as `useSyncExternalStore` subscribes
 * anew whenever it gets a different one.
 */
function onWindowResize(listener: () => void): () => void {
  window.addEventListener('resize', listener);
  return () => window.removeEventListener('resize', listener);
}
