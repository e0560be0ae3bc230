/*
 * Draws the player's controls: a seek bar, the transport keys, a group of settings and an
 * equalizer that opens beneath them. What is playing lives in the engine; the components read it
 * through selectors and send clicks back as engine calls, so a key changes its look only when the
 * engine's state does. A track with an embed address gets no seek bar, and its play and skip keys
 * are disabled, while previous, next, shuffle and repeat still work.
 */
import { Shuffle, SkipBack, SkipForward } from 'lucide-react';
import { useState } from 'react';
import { IconButton } from '../../widgets/kit/IconButton';
import type { MediaPlayerEngine } from '../engine/MediaPlayerEngine';
import { useMediaPlayerEngine } from '../engine/useMediaPlayerEngine';
import { Equalizer } from '../ui/Equalizer';
import { GhostButton } from '../ui/GhostButton';
import { QualityChoice, VisualizerButton, VolumeControl } from '../ui/localControls';
import { SeekBar } from '../ui/SeekBar';
import { PlayButton, RateChoice, RepeatButton, SkipButton, TransportRow } from '../ui/transport';
import css from './PlayerTransport.module.css';

export function PlayerTransport({ engine, compact }: { engine: MediaPlayerEngine; compact: boolean }) {
  // Each field has its own narrow selector, so that the playing time, which changes constantly,
  // gives these keys no reason to redraw.
  const playing = useMediaPlayerEngine(engine, (state) => state.playing);
  const shuffle = useMediaPlayerEngine(engine, (state) => state.shuffle);
  const repeat = useMediaPlayerEngine(engine, (state) => state.repeat);
  const rate = useMediaPlayerEngine(engine, (state) => state.playbackRate);
  // Only the service's own controls move such a track.
  const isEmbed = useMediaPlayerEngine(engine, (state) => Boolean(state.currentTrack?.embedUrl));
  // Kept here and not in the engine: it outlasts a change of track but is lost when the panel
  // unmounts.
  const [isEqualizerOpen, setIsEqualizerOpen] = useState(false);

  // Built here but placed by `TransportRow`, which gets it as a prop apart from the keys.
  const settings = (
    <>
      <QualityChoice engine={engine} data-qel-dev-player-quality="true" />
      <VolumeControl engine={engine} muteLabel="Звук" />
      <RateChoice rate={rate} onChange={(chosen) => engine.setPlaybackRate(chosen)} />
      <VisualizerButton engine={engine} offLabel="Виз: выкл" />
      <GhostButton
        pressed={isEqualizerOpen}
        data-qel-dev-player-eq-toggle="true"
        onClick={() => setIsEqualizerOpen(!isEqualizerOpen)}
      >
        EQ
      </GhostButton>
    </>
  );

  return (
    <>
      <div className={css.transport}>
        {!isEmbed && <Position engine={engine} />}
        <TransportRow compact={compact} settings={settings}>
          <IconButton icon={Shuffle} label="Перемешать" pressed={shuffle} onClick={() => engine.toggleShuffle()} />
          <IconButton solid icon={SkipBack} label="Предыдущий" onClick={() => engine.prev()} />
          <SkipButton seconds={-10} disabled={isEmbed} onClick={() => engine.skip(-10)} />
          <PlayButton
            playing={playing}
            disabled={isEmbed}
            data-qel-dev-player-play="true"
            onClick={() => engine.togglePlay()}
          />
          <SkipButton seconds={10} disabled={isEmbed} onClick={() => engine.skip(10)} />
          <IconButton solid icon={SkipForward} label="Следующий" onClick={() => engine.next()} />
          <RepeatButton mode={repeat} onClick={() => engine.cycleRepeat()} />
        </TransportRow>
      </div>
      {isEqualizerOpen && (
        <Equalizer engine={engine} compact={compact} heading="5-полосный эквалайзер" data-qel-dev-player-eq="true" />
      )}
    </>
  );
}

/** Apart from the keys, since it is redrawn several times a second. */
function Position({ engine }: { engine: MediaPlayerEngine }) {
  // Selecting the whole state means that any change to it redraws this component, so nothing
  // costly belongs here. Without a current track the id is undefined, and at a duration of 0
  // `SeekBar` takes no input.
  const { currentTrack, currentTime, duration, buffered } = useMediaPlayerEngine(engine, (state) => state);
  return (
    <SeekBar
      trackId={currentTrack?.id}
      position={currentTime}
      duration={duration}
      buffered={buffered}
      onSeek={(to) => engine.seek(to)}
    />
  );
}
