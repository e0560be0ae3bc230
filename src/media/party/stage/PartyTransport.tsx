/*
 * Draws the playback controls of a party and turns presses into party actions. The repeat mode,
 * the rate and the right to control are read from the party state, the kind of track and the
 * buffered part from partyEngine. Only the two open panels are local state: a press goes out
 * through watchParty, and a control shows its new value once the hooks deliver it. Quality,
 * volume, visualizer and equalizer are handed the engine instead and aren't tied to the right to
 * control.
 */
import { Hand, Lock, SkipBack, SkipForward, SlidersHorizontal } from 'lucide-react';
import { useState } from 'react';
import type { RepeatMode } from '../../../../protocol/media/party';
import { Button } from '../../../widgets/kit/Button';
import { Icon } from '../../../widgets/kit/Icon';
import { IconButton } from '../../../widgets/kit/IconButton';
import { useMediaPlayerEngine } from '../../engine/useMediaPlayerEngine';
import { Equalizer } from '../../ui/Equalizer';
import { GhostButton } from '../../ui/GhostButton';
import { QualityChoice, VisualizerButton, VolumeControl } from '../../ui/localControls';
import { SeekBar } from '../../ui/SeekBar';
import { PlayButton, RateChoice, RepeatButton, SkipButton, TransportRow } from '../../ui/transport';
import { useParty } from '../useParty';
import { partyEngine, watchParty } from '../watchParty';
import css from './PartyTransport.module.css';
import { holdSeekBar, seekParty, useOtherEmbedUrl, usePartyPlayback, useShownTime } from './usePartyPlayback';

const REPEAT_TEXTS: Record<RepeatMode, string> = { one: 'Повтор: 1', all: 'Повтор: все', off: 'Повтор: выкл' };
const SEEK_MARKS = { bar: 'data-qel-wp-seekbar', position: 'data-qel-wp-time-cur' };

/**
 * Returns a click handler, so the click event never ends up in the action. A repeat action names
 * no mode: the button shows whichever mode the party state holds afterwards.
 */
const send = (action: 'prev' | 'next' | 'repeat') => () => watchParty.sendPlaybackAction({ action });
const setRate = (playbackRate: number) => watchParty.sendPlaybackAction({ action: 'rate', playbackRate });

export function PartyTransport({ compact }: { compact?: boolean }) {
  const { canControl, canToggle, playing } = usePartyPlayback();
  const repeat = useParty(({ party }) => party?.playback.repeat ?? 'off');
  // With || a rate of 0 counts as missing too, so the choice shows 1 for it, as it does without a
  // party.
  const rate = useParty(({ party }) => party?.playback.playbackRate || 1);
  const kind = useMediaPlayerEngine(partyEngine, (state) => state.currentTrack?.kind);
  const isOtherEmbed = useOtherEmbedUrl() !== null;
  // Stays true when the track changes. The panel also asks for an audio track, so it vanishes
  // during a video and is back with the next audio track.
  const [isEqualizerOpen, setEqualizerOpen] = useState(false);
  const [isMoreOpen, setMoreOpen] = useState(false);
  // Covers everything that acts on the party except the play button. That one follows canToggle,
  // which also holds for a member without control whose playback is held, so the two must not be
  // merged.
  const disabled = !canControl;

  const rateChoice = <RateChoice rate={rate} disabled={disabled} onChange={setRate} />;
  // Without a track kind is undefined, so neither this nor the sound tools appear.
  const qualityChoice = kind === 'video' && <QualityChoice engine={partyEngine} />;
  const soundTools = kind === 'audio' && (
    <>
      <VisualizerButton engine={partyEngine} offLabel="Виз." />
      <GhostButton pressed={isEqualizerOpen} onClick={() => setEqualizerOpen(!isEqualizerOpen)}>
        EQ
      </GhostButton>
    </>
  );
  // Is false while closed, which leaves the row without settings. Repeat is listed here as text
  // because in the compact row its place is taken by the button that opens these settings.
  const compactSettings = isMoreOpen && (
    <>
      {rateChoice}
      <GhostButton pressed={repeat !== 'off'} disabled={disabled} onClick={send('repeat')}>
        {REPEAT_TEXTS[repeat]}
      </GhostButton>
      {qualityChoice}
      {soundTools}
    </>
  );
  const wideSettings = (
    <>
      {qualityChoice}
      <VolumeControl engine={partyEngine} muteLabel="Локальный звук плеера" />
      {rateChoice}
      {soundTools}
    </>
  );

  return (
    <section className={css.transport} aria-label="Воспроизведение">
      {!canControl && <PauseRequest compact={compact} />}
      {!isOtherEmbed && <Position disabled={disabled} namesActor={!compact} />}
      <TransportRow compact={compact} settings={compact ? compactSettings : wideSettings}>
        {compact && <span className={css.counterweight} />}
        <IconButton solid icon={SkipBack} label="Предыдущий" disabled={disabled} onClick={send('prev')} />
        <SkipButton seconds={-10} disabled={disabled} onClick={() => watchParty.skip(-10)} />
        <PlayButton
          playing={playing}
          disabled={!canToggle}
          data-qel-wp-play-btn="true"
          onClick={watchParty.togglePlayPause}
        />
        <SkipButton seconds={10} disabled={disabled} onClick={() => watchParty.skip(10)} />
        <IconButton solid icon={SkipForward} label="Следующий" disabled={disabled} onClick={send('next')} />
        {compact ? (
          <IconButton
            icon={SlidersHorizontal}
            label="Дополнительные настройки плеера"
            title="Дополнительно"
            aria-expanded={isMoreOpen}
            data-qel-wp-compact-more-btn="true"
            onClick={() => setMoreOpen(!isMoreOpen)}
          />
        ) : (
          <RepeatButton mode={repeat} disabled={disabled} onClick={send('repeat')} />
        )}
      </TransportRow>
      {isEqualizerOpen && kind === 'audio' && <Equalizer engine={partyEngine} compact={compact} formatGain={String} />}
    </section>
  );
}

/**
 * A component of its own because useShownTime changes several times a second: only the seek bar
 * renders again, not all the buttons. It is left out for frames that only their own controls
 * drive, as a seek from here would not reach them.
 */
function Position({ disabled, namesActor }: { disabled: boolean; namesActor: boolean }) {
  // A pending seek target wins over the player's time. After a seek from 40 to 90 the bar stays at
  // 90 while the player still reports 40.
  const time = useShownTime();
  const trackId = useMediaPlayerEngine(partyEngine, (state) => state.currentTrack?.id);
  const buffered = useMediaPlayerEngine(partyEngine, (state) => state.buffered);
  const actor = useParty(({ party }) => party?.playback.lastActorName);

  return (
    <SeekBar
      {...time}
      trackId={trackId}
      buffered={buffered}
      disabled={disabled}
      marks={SEEK_MARKS}
      onSeek={seekParty}
      onHold={holdSeekBar}
    >
      {namesActor && actor && (
        <span className={css.actor}>
          Синхр.: <bdi>{actor}</bdi>
        </span>
      )}
    </SeekBar>
  );
}

/**
 * Shown to members without control. One handler both sends and withdraws the request, and the
 * label follows the member's own entry in the party state, not the click.
 */
function PauseRequest({ compact }: { compact?: boolean }) {
  const { pauseRequested } = usePartyPlayback();
  const pendingText = compact ? 'Отменить запрос паузы' : 'Запрос паузы отправлен (отменить)';

  return (
    <div className={css.request}>
      {!compact && (
        <>
          <Icon of={Lock} size={16} />
          <p>Режим «Только хост» — перемоткой и паузой управляет хост</p>
        </>
      )}
      <Button
        size="small"
        icon={Hand}
        aria-pressed={pauseRequested}
        data-qel-wp-request-pause-btn="true"
        onClick={watchParty.togglePauseRequest}
      >
        {pauseRequested ? pendingText : 'Запросить паузу'}
      </Button>
    </div>
  );
}
