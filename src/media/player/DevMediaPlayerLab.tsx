/*
 * Lays out the player's parts around one shared engine, which each of them gets as a prop and
 * reads for itself. This component reads just the error, and turns key presses anywhere inside
 * into commands to the same engine. Nothing here stops the engine on unmounting.
 */
import type { KeyboardEvent } from 'react';
import { classes } from '../../widgets/kit/classes';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { getSharedStandalonePlayerEngine } from '../engine/sharedPlayer';
import { useMediaPlayerEngine } from '../engine/useMediaPlayerEngine';
import { AddMedia } from './AddMedia';
import css from './DevMediaPlayerLab.module.css';
import { PlayerQueue } from './PlayerQueue';
import { PlayerStage } from './PlayerStage';
import { PlayerTransport } from './PlayerTransport';
import { shortcutFor } from './shortcuts';

/** The standalone player's screen. Its engine outlives it, so the music goes on behind the chats. */
export default function DevMediaPlayerLab({ compact = false }: { compact?: boolean }) {
  const engine = getSharedStandalonePlayerEngine();
  const error = useMediaPlayerEngine(engine, (state) => state.error);

  // Presses bubble up from whichever child has the focus. The section can hold the focus too,
  // though Tab doesn't reach it. The browser's own action is prevented only for a shortcut, so
  // other keys keep their meaning.
  const handleKey = (event: KeyboardEvent) => {
    const shortcut = shortcutFor(event.nativeEvent);
    if (!shortcut) return;
    event.preventDefault();
    shortcut(engine);
  };

  return (
    <section
      className={classes(css.player, compact ? css.compact : css.wide)}
      aria-label="Плеер"
      tabIndex={-1}
      data-qel-dev-player-lab="true"
      onKeyDown={handleKey}
    >
      <div className={css.body}>
        <AddMedia engine={engine} compact={compact} />
        <div className={css.main}>
          <PlayerStage engine={engine} compact={compact} />
          {error && <ErrorLine>{error}</ErrorLine>}
          <PlayerTransport engine={engine} compact={compact} />
        </div>
        <PlayerQueue engine={engine} />
      </div>
    </section>
  );
}
