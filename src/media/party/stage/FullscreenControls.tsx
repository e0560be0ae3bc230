/*
 * Draws the controls that lie over the party's video in full screen. Rights and playing state come
 * from usePartyPlayback, the time from useShownTime, and the commands go to the whole party
 * through watchParty and seekParty; only mute and leaving full screen are local. A drag of the
 * slider is kept in Range until release, and holdSeekBar is told of it meanwhile.
 */
import { Pause, Play } from 'lucide-react';
import { useEffect, useState } from 'react';
import { exitVideoFullscreen } from '../../../core/native/fullscreen';
import { Slider } from '../../../widgets/fields/Slider';
import { formatMediaSec } from '../../../widgets/format/times';
import { Button } from '../../../widgets/kit/Button';
import { useMediaPlayerEngine } from '../../engine/useMediaPlayerEngine';
import { GhostButton } from '../../ui/GhostButton';
import { MuteButton } from '../../ui/localControls';
import { partyEngine, watchParty } from '../watchParty';
import css from './FullscreenControls.module.css';
import { holdSeekBar, seekParty, useOtherEmbedUrl, usePartyPlayback, useShownTime } from './usePartyPlayback';

/**
 * Only gives the slider a scale while the duration is 0; it is disabled then, so nobody can seek
 * by it.
 */
const UNKNOWN_DURATION_MAX = 100;

export function FullscreenControls() {
  const { canControl, canToggle, playing, pauseRequested } = usePartyPlayback();
  const isMuted = useMediaPlayerEngine(partyEngine, (state) => state.muted);
  // With such an embed there is no slider, and the time moves down into the row of buttons.
  const isOtherEmbed = useOtherEmbedUrl() !== null;

  return (
    <div className={css.controls} data-qel-wp-fullscreen-controls="true">
      {!isOtherEmbed && (
        <div className={css.line}>
          <Time />
          <Range disabled={!canControl} />
        </div>
      )}
      <div className={css.keys}>
        <Button
          size="small"
          icon={playing ? Pause : Play}
          aria-label={playing ? 'Пауза' : 'Воспроизвести'}
          disabled={!canToggle}
          onClick={watchParty.togglePlayPause}
        >
          {playing ? 'Пауза' : 'Пуск'}
        </Button>
        <GhostButton disabled={!canControl} onClick={() => watchParty.skip(-10)}>
          -10с
        </GhostButton>
        <GhostButton disabled={!canControl} onClick={() => watchParty.skip(10)}>
          +10с
        </GhostButton>
        {isOtherEmbed && <Time />}
        <span className={css.gap} />
        {!canControl && (
          <GhostButton pressed={pauseRequested} onClick={watchParty.togglePauseRequest}>
            {pauseRequested ? 'Отменить паузу' : 'Попросить паузу'}
          </GhostButton>
        )}
        <MuteButton engine={partyEngine} label={isMuted ? 'Включить звук' : 'Выключить звук'} />
        <GhostButton onClick={() => void exitVideoFullscreen()}>Свернуть</GhostButton>
      </div>
    </div>
  );
}

/**
 * Time and Range read the shown time themselves, so its ticking needn't render all the controls
 * again.
 */
function Time() {
  const { position, duration } = useShownTime();
  return <span className={css.time}>{`${formatMediaSec(position)} / ${formatMediaSec(duration)}`}</span>;
}

/** A drag seeks once, on release: every step on the way would move all the members' players. */
function Range({ disabled }: { disabled: boolean }) {
  const { position, duration } = useShownTime();
  const trackId = useMediaPlayerEngine(partyEngine, (state) => state.currentTrack?.id);
  /** A drag doesn't reach over into the next track. */
  const [heldTrackId, setHeldTrackId] = useState<string | null>(null);
  // If the party goes from track a to b in mid-drag, the held id is still a and this turns false:
  // the slider follows b, and the release seeks nowhere.
  const isHeld = heldTrackId !== null && heldTrackId === trackId;
  const [dragged, setDragged] = useState<number | null>(null);
  const max = duration > 0 ? duration : UNKNOWN_DURATION_MAX;
  // Until the first move dragged is null, so a mere press keeps showing the position. A position
  // of 120.4 in a track of 120 is shown as 120.
  const value = Math.min((isHeld ? dragged : null) ?? position, max);

  // The cleanup lets go of the seek bar also when the controls vanish in mid-drag, as on leaving
  // full screen.
  useEffect(() => {
    holdSeekBar(isHeld);
    return () => holdSeekBar(false);
  }, [isHeld]);

  // Up, cancel and leave all end here. Whichever comes second finds nothing held and doesn't seek
  // again.
  const release = () => {
    if (isHeld && dragged !== null) seekParty(dragged);
    setDragged(null);
    setHeldTrackId(null);
  };

  // Changes without a pointer, as from the keyboard, seek at once. The handler is chosen by
  // heldTrackId and not by isHeld: after a track change in mid-drag the remaining steps still go
  // to setDragged and don't move the new track.
  return (
    <Slider
      label="Перемотка в полноэкранном режиме"
      min={0}
      max={max}
      step={0.5}
      value={value}
      valueText={formatMediaSec(value)}
      disabled={disabled || duration <= 0}
      onChange={heldTrackId === null ? seekParty : setDragged}
      onPointerDown={(event) => setHeldTrackId(event.currentTarget.disabled ? null : (trackId ?? null))}
      onPointerUp={release}
      onPointerCancel={release}
      onPointerLeave={release}
    />
  );
}
