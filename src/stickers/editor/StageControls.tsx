/*
 * Two islands of buttons for how the picture is looked at: its backdrop, and its zoom with a
 * before/after comparison. Neither keeps state. The current values come in as props, and a press
 * hands the next value to the callback, so the parent stays the single owner of the view.
 */
import { Eye, ZoomIn, ZoomOut } from 'lucide-react';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import { IconButton } from '../../widgets/kit/IconButton';
import css from './Stage.module.css';
import { FITTED, type View, zoomIn, zoomOut } from './stageView';
import { isPressKey } from './useStageInput';

/** Each id is also the class that paints it. */
const BACKDROP_STYLES = [
  { id: 'checker', label: 'Шахматка' },
  { id: 'dark', label: 'Тёмный' },
  { id: 'light', label: 'Светлый' },
  { id: 'contrast', label: 'Контраст' },
] as const;

/**
 * Derived from the list above, so a new entry there widens the type and adds a button at once; it
 * also needs a class of the same name in the stylesheet.
 */
export type Backdrop = (typeof BACKDROP_STYLES)[number]['id'];

export function BackdropChoice({ value, onChange }: { value: Backdrop; onChange(backdrop: Backdrop): void }) {
  return (
    <div className={css.island}>
      {BACKDROP_STYLES.map(({ id, label }) => (
        <button
          key={id}
          type="button"
          className={css.chip}
          title={label}
          aria-label={label}
          aria-pressed={id === value}
          data-qel-bg-backdrop={id}
          onClick={() => onChange(id)}
        >
          <span className={classes(css.swatch, css[id])} />
          <span className={css.backdropName}>{label}</span>
        </button>
      ))}
    </div>
  );
}

interface ViewControlsProps {
  view: View;
  onChange(view: View): void;
  comparing: boolean;
  onCompare(comparing: boolean): void;
}

/**
 * The comparison lasts as long as the button is held, by pointer or by key. The percentage doubles
 * as a button that returns to the fitted view: a zoom of 1.45 reads 145%.
 */
export function ViewControls({ view, onChange, comparing, onCompare }: ViewControlsProps) {
  // Losing the release would leave the source on screen, so leaving, cancelling and blur end the
  // comparison too. Calling it when nothing is compared changes nothing.
  const stopComparing = () => onCompare(false);

  return (
    <div className={css.island}>
      <button
        type="button"
        className={css.chip}
        title="Удерживайте, чтобы увидеть исходное фото"
        aria-pressed={comparing}
        onPointerDown={() => onCompare(true)}
        onPointerUp={stopComparing}
        onPointerLeave={stopComparing}
        onPointerCancel={stopComparing}
        onKeyDown={(event) => isPressKey(event) && onCompare(true)}
        onKeyUp={stopComparing}
        onBlur={stopComparing}
        // A finger that stays on the button would open the browser's menu.
        onContextMenu={(event) => event.preventDefault()}
      >
        <Icon of={Eye} size={16} className={css.eye} />
        До/После
      </button>
      <IconButton icon={ZoomOut} label="Отдалить" size="small" onClick={() => onChange(zoomOut(view))} />
      <button type="button" className={classes(css.chip, css.percent)} onClick={() => onChange(FITTED)}>
        {Math.round(view.zoom * 100)}%
      </button>
      <IconButton icon={ZoomIn} label="Приблизить" size="small" onClick={() => onChange(zoomIn(view))} />
    </div>
  );
}
