/*
 * Gives the floating player its handles: a grip to resize, a bar to drag, and buttons for playing,
 * size, opening the room and folding away. The window's place and size belong to the floating
 * object passed in, and this component only hands it the pointer events. Playback goes through
 * watchParty, so a press here acts on the party, not on a player of its own.
 */
import { Maximize2, Minus, Pause, Play } from 'lucide-react';
import { OneLine } from '../../../widgets/format/OneLine';
import { IconButton } from '../../../widgets/kit/IconButton';
import { useParty } from '../useParty';
import { watchParty } from '../watchParty';
import css from './FloatingBar.module.css';
import { partyScreen } from './partyScreen';
import type { FloatingWindow } from './useFloatingWindow';
import { usePartyPlayback } from './usePartyPlayback';

export function FloatingBar({ floating, title }: { floating: FloatingWindow; title: string }) {
  // canToggle changes the tooltip and nothing else. The button stays enabled, and a member who may
  // not toggle still calls togglePlayPause, with «Попросить паузу» as the hint.
  const { canToggle, playing } = usePartyPlayback();
  const partyName = useParty(({ party }) => party?.name);
  const playLabel = playing ? 'Пауза' : 'Воспроизвести';

  // The grip is the bar's sibling and not its child, so a press on it doesn't bubble up and start
  // a drag as well.
  return (
    <>
      <span
        className={css.grip}
        title="Потяните, чтобы изменить размер"
        data-qel-wp-pip-resize="true"
        onPointerDown={floating.resizeFloatingPlayer}
      />
      <div className={css.bar} onPointerDown={floating.dragFloatingPlayer}>
        <b>
          <OneLine text={title || (partyName ?? '')} />
        </b>
        <IconButton
          solid
          size="small"
          className={css.play}
          icon={playing ? Pause : Play}
          label={playLabel}
          title={canToggle ? playLabel : 'Попросить паузу'}
          data-qel-wp-pip-play="true"
          onClick={watchParty.togglePlayPause}
        />
        <button
          type="button"
          className={css.size}
          title="Размер окна"
          aria-label="Изменить размер окна"
          data-qel-wp-pip-size-btn="true"
          onClick={floating.cyclePipSize}
        >
          {floating.sizeLabel}
        </button>
        <IconButton
          size="small"
          icon={Maximize2}
          label="Открыть комнату"
          data-qel-wp-pip-expand="true"
          onClick={() => partyScreen.getState().onRequestOpen()}
        />
        <IconButton
          size="small"
          icon={Minus}
          label="Свернуть в панель"
          data-qel-wp-pip-collapse="true"
          onClick={() => watchParty.setView({ floatingCollapsed: true })}
        />
      </div>
    </>
  );
}
