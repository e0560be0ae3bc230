/*
 * Draws the picture under edit on a canvas and turns pointer, key and wheel input into edits or a
 * changed view. Pixels flow one way: the editor's store changes, the component renders, and a
 * layout effect puts the pixels on the canvas. Zoom and pan live here as `view` and reach the
 * screen through CSS alone, so looking closer never touches the picture. `useStageInput` receives
 * the same `view` and canvas to interpret input, and gives back the aim and the handlers.
 */
import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { classes } from '../../widgets/kit/classes';
import { Spinner } from '../../widgets/kit/Spinner';
import { type BgEditor, type BgEditorState, toImageData } from './bgEditor';
import css from './Stage.module.css';
import { type Backdrop, BackdropChoice, ViewControls } from './StageControls';
import { FITTED, zoomByWheel } from './stageView';
import { isBrush, type ToolSettings } from './tools';
import { useStageInput } from './useStageInput';

interface StageProps {
  editor: BgEditor;
  settings: ToolSettings;
  blocked: boolean;
}

/** The picture on its backdrop, and everything about how it is looked at. */
export function Stage({ editor, settings, blocked }: StageProps) {
  const state = useStore(editor.store);
  const stage = useRef<HTMLDivElement>(null);
  const canvas = useRef<HTMLCanvasElement>(null);
  const [backdrop, setBackdrop] = useState<Backdrop>('checker');
  const [comparing, setComparing] = useState(false);
  const [view, setView] = useState(FITTED);
  const { aim, handlers } = useStageInput({
    editor,
    canvas,
    settings,
    view,
    blocked,
    // Changes the pan and keeps the zoom of the latest view.
    onPan: (pan) => setView((shown) => ({ ...shown, pan })),
  });
  const { picture, stroke, task } = state;
  // Until the picture is loaded the canvas is 1 by 1, which keeps the CSS measures above zero.
  const { width = 1, height = 1 } = picture?.source ?? {};
  const { tool } = settings;
  // A brush shows its aim for any device, the wand just while keys move it.
  const showsAim = isBrush(tool) || (tool === 'wand' && aim?.device === 'keys');

  // Setting a canvas's width or height clears it, so the pixels go in after React has committed
  // the size and before the browser paints. `stroke` is a new object after each segment, though
  // its pixel array stays the same, and that reruns the effect.
  useLayoutEffect(() => {
    const shown = shownPicture({ picture, stroke }, comparing);
    if (shown) canvas.current?.getContext('2d')?.putImageData(shown, 0, 0);
  }, [picture, stroke, comparing]);

  // React's own wheel listener is passive, and could not keep the page from scrolling or zooming.
  useEffect(() => {
    const element = stage.current;
    const zoom = (event: WheelEvent) => {
      event.preventDefault();
      // The listener is attached once, so it must ask for the latest view instead of closing over
      // the first.
      setView((shown) => zoomByWheel(shown, event.deltaY));
    };
    element?.addEventListener('wheel', zoom, { passive: false });
    return () => element?.removeEventListener('wheel', zoom);
  }, []);

  const measures = { '--width': width, '--height': height, '--zoom': view.zoom, '--radius': settings.brushSize };

  return (
    <div ref={stage} className={classes(css.stage, css[backdrop])} style={measures as CSSProperties}>
      <div
        {...handlers}
        role="application"
        aria-label="Холст: стрелки двигают инструмент, пробел применяет его"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the tools are worked by keys here
        tabIndex={0}
        className={css.surface}
        data-tool={tool}
      >
        <canvas
          ref={canvas}
          width={width}
          height={height}
          className={css.canvas}
          style={{ translate: `${view.pan.x}px ${view.pan.y}px` }}
          data-qel-bg-canvas="true"
        />
        {aim && showsAim && <span className={css.aim} style={{ left: aim.x, top: aim.y }} />}
      </div>
      <div className={css.controls}>
        <BackdropChoice value={backdrop} onChange={setBackdrop} />
        <ViewControls view={view} onChange={setView} comparing={comparing} onCompare={setComparing} />
      </div>
      {task === 'load' && !picture && (
        <div className={css.waiting}>
          <Spinner size={32} label="Изображение открывается" />
        </div>
      )}
      {task === 'model' && (
        <div className={classes(css.waiting, css.veil)} aria-hidden="true">
          <Spinner size={32} />
          {state.status}
        </div>
      )}
    </div>
  );
}

/**
 * A running stroke hides the history's current pixels, and comparing hides both behind the source.
 */
function shownPicture({ picture, stroke }: Pick<BgEditorState, 'picture' | 'stroke'>, comparing: boolean) {
  if (!picture) return null;
  return comparing ? picture.source : toImageData(stroke?.pixels ?? picture.history.current, picture.source);
}
