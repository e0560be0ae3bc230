/*
 * Draws the bar above the picture: counter, file name, zoom, saving and closing. It keeps no
 * state: the numbers come in as props, and each press goes back out through a callback. The limits
 * and steps of the zoom come from `zoom`, so the buttons are disabled at the same bounds that the
 * steps are built on.
 */
import { Download, X, ZoomIn, ZoomOut } from 'lucide-react';
import { OneLine } from '../format/OneLine';
import { IconButton } from '../kit/IconButton';
import css from './LightboxBar.module.css';
import { MAX_ZOOM, MIN_ZOOM, WHOLE_PICTURE, type ZoomView, zoomIn, zoomOut } from './zoom';

interface LightboxBarProps {
  /**
   * Counted from 0; the counter adds 1, so 0 of 3 reads "1 / 3".
   */
  position: number;
  count: number;
  fileName?: string;
  /**
   * A factor: 1 reads "100%", 1.5 reads "150%".
   */
  zoom: number;
  /**
   * Takes a function from the old view to the new one, so `zoomIn` and `zoomOut` can be handed
   * over as they are.
   */
  onView: (change: (before: ZoomView) => ZoomView) => void;
  /**
   * Without it there is no button for saving at all; `isWaiting` merely disables it.
   */
  onDownload?: () => void;
  /** There is nothing to save yet. */
  isWaiting: boolean;
  closeLabel?: string;
  onClose: () => void;
}

export function LightboxBar({ position, count, fileName, zoom, onView, ...actions }: LightboxBarProps) {
  return (
    <header className={css.bar}>
      {count > 1 && (
        <span className={css.counter} aria-live="polite" data-qel-lightbox-counter="true">
          {position + 1} / {count}
        </span>
      )}
      <span className={css.name}>{fileName && <OneLine isFileName text={fileName} />}</span>
      <div className={css.zoom}>
        <IconButton
          icon={ZoomOut}
          label="Уменьшить масштаб"
          title="Уменьшить (-)"
          disabled={zoom <= MIN_ZOOM}
          onClick={() => onView(zoomOut)}
        />
        <button
          type="button"
          aria-label="Сбросить масштаб 100%"
          title="Сбросить масштаб (100%)"
          onClick={() => onView(() => WHOLE_PICTURE)}
        >
          {Math.round(zoom * 100)}%
        </button>
        <IconButton
          icon={ZoomIn}
          label="Увеличить масштаб"
          title="Увеличить (+)"
          disabled={zoom >= MAX_ZOOM}
          onClick={() => onView(zoomIn)}
        />
      </div>
      {actions.onDownload && (
        <IconButton
          icon={Download}
          label="Скачать изображение"
          title="Скачать"
          disabled={actions.isWaiting}
          onClick={actions.onDownload}
        />
      )}
      <IconButton
        icon={X}
        label={actions.closeLabel ?? 'Закрыть просмотр'}
        title="Закрыть (Esc)"
        onClick={actions.onClose}
      />
    </header>
  );
}
