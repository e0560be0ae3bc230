/*
 * Shows the shared player's current track with buttons to toggle, open and close it, in a compact
 * or a wide layout. It reads the shared state, and renders nothing without a track. While mounted
 * it also listens to the engine and passes new errors on as notices.
 */
import { Music, Pause, Play, X } from 'lucide-react';
import { useEffect } from 'react';
import { Button } from '../../widgets/kit/Button';
import { Icon } from '../../widgets/kit/Icon';
import { IconButton } from '../../widgets/kit/IconButton';
import { showNotice } from '../../widgets/notices/notices';
import type { MediaPlayerEngine } from '../engine/MediaPlayerEngine';
import { resetSharedStandalonePlayerEngine, useSharedStandalonePlayerState } from '../engine/sharedPlayerState';
import css from './PlayerMiniBanner.module.css';

interface PlayerMiniBannerProps {
  /**
   * Chooses the layout, and with it the names of the marks.
   */
  compact?: boolean;
  onOpen: () => void;
}

/** Stands for the player while its screen is not shown. It has no position, so playing redraws nothing. */
export function PlayerMiniBanner({ compact, onOpen }: PlayerMiniBannerProps) {
  const { engine, currentTrack: track, playing } = useSharedStandalonePlayerState();
  // What subscribe returns is the effect's cleanup, so another engine gets a fresh reporter and
  // the old one is let go. The hook stands before the early return because React needs the same
  // hooks on each render.
  useEffect(() => engine?.subscribe(createErrorReporter(engine)), [engine]);
  if (!track) return null;

  // For 'open' this gives data-qel-player-banner-open when compact, and
  // data-qel-global-player-open otherwise.
  const mark = (part: string) => ({ [`data-qel-${compact ? 'player-banner' : 'global-player'}-${part}`]: 'true' });
  // Another service's player exists only on the player's screen, and starts there by itself.
  const toggle = () => (track.embedUrl ? onOpen() : engine?.togglePlay());
  // This button and the next serve both layouts, of which one is rendered at a time.
  const open = (
    <Button size="small" {...mark('open')} onClick={onOpen}>
      Открыть
    </Button>
  );
  const close = (
    <IconButton
      size="small"
      icon={X}
      label="Закрыть плеер"
      {...mark('close')}
      onClick={resetSharedStandalonePlayerEngine}
    />
  );

  return compact ? (
    <div className={css.compact} data-qel-player-mini-banner="true">
      <button type="button" className={css.track} onClick={onOpen}>
        <Icon of={Music} size={20} />
        <span>
          <b dir="auto">{track.title}</b>
          {track.artist && <small dir="auto">{track.artist}</small>}
        </span>
      </button>
      <Button size="small" look="plain" {...mark('toggle')} onClick={toggle}>
        {playing ? 'Пауза' : 'Пуск'}
      </Button>
      {open}
      {close}
    </div>
  ) : (
    <div className={css.wide} data-qel-global-player-mini="true">
      <IconButton
        solid
        icon={playing ? Pause : Play}
        label={playing ? 'Пауза' : 'Воспроизвести'}
        {...mark('toggle')}
        onClick={toggle}
      />
      <p>
        <b dir="auto">{track.title}</b>
        {track.artist && (
          <>
            {' '}
            — <bdi>{track.artist}</bdi>
          </>
        )}
      </p>
      {open}
      {close}
    </div>
  );
}

/** Only the player's screen shows its errors, and the banner stands where that screen doesn't. */
function createErrorReporter(engine: MediaPlayerEngine): () => void {
  // An error that was there before the banner is taken as known and not announced.
  let known = engine.getState().error;
  return () => {
    const { error } = engine.getState();
    if (error && error !== known) showNotice(error, 'error');
    // Updated even when there is no error: the same text on later changes gives one notice, but if
    // it is cleared and comes back, it is announced again.
    known = error;
  };
}
