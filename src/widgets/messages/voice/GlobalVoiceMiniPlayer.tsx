/*
 * Draws a bar for the voice note that the shared globalVoicePlayer holds, and nothing while it
 * holds none. The hook brings the track, position and failure in; the play and close buttons and
 * the seek bar only call the player, and the bar changes when the player's state does. The speed
 * button works on its own, and the name passes the note's room to the parent.
 */
import { Mic, Pause, Phone, Play, X } from 'lucide-react';
import { formatMediaSec } from '../../format/times';
import { classes } from '../../kit/classes';
import { EmojiIcon } from '../../kit/EmojiIcon';
import { Icon } from '../../kit/Icon';
import { IconButton } from '../../kit/IconButton';
import css from './GlobalVoiceMiniPlayer.module.css';
import { globalVoicePlayer, useGlobalVoicePlayer } from './globalVoicePlayer';
import { CANNOT_PLAY_TEXT } from './playback';
import { SpeedButton } from './SpeedButton';
import { useSeekBar } from './useSeekBar';

interface GlobalVoiceMiniPlayerProps {
  /** Without it the name leads nowhere. */
  onJumpToRoom?: (roomId: string) => void;
  /** The tighter spacing of the compact layout. */
  compact?: boolean;
  /** It is the topmost thing on the screen. */
  applyTopSafeArea?: boolean;
}

/** The voice note that plays, wherever the person is. */
export function GlobalVoiceMiniPlayer({
  onJumpToRoom,
  compact = false,
  applyTopSafeArea = true,
}: GlobalVoiceMiniPlayerProps) {
  const { track, playing, currentTime, duration, earpieceMode, failed } = useGlobalVoicePlayer();
  // Stands before the early return below because hooks must run in the same order on every render,
  // with or without a track.
  const seekBar = useSeekBar({
    label: 'Позиция голосового сообщения',
    time: currentTime,
    length: duration,
    onSeek: (seconds) => globalVoicePlayer.seek(seconds),
  });
  if (!track) return null;
  const { roomId, roomName, senderName } = track;
  // In percent, for the width of the filled part. A length of 0 counts as nothing played instead
  // of dividing by zero; 15 s of 60 s gives 25, and a position past the length stays at 100.
  const played = duration > 0 ? Math.min(100, (currentTime / duration) * 100) : 0;

  // The room's name is left out when it equals the sender's, which would only repeat it. After a
  // failure the alert takes the place of the seek bar, while the other buttons stay.
  return (
    <div
      className={classes(css.bar, compact && css.compact, applyTopSafeArea && css.topmost)}
      data-qel-voice-mini-player="true"
    >
      <IconButton
        icon={playing ? Pause : Play}
        solid
        label={playing ? 'Пауза' : 'Воспроизвести'}
        className={css.play}
        onClick={() => globalVoicePlayer.togglePlayPause()}
        data-qel-mini-player-toggle="true"
      />
      <div className={css.body}>
        <button
          type="button"
          className={css.who}
          disabled={!roomId || !onJumpToRoom}
          onClick={() => onJumpToRoom?.(roomId)}
        >
          <span className={css.name}>
            <EmojiIcon text="🎤" icon={Mic} />
            <b>{senderName}</b>
            {roomName && roomName !== senderName && <span className={css.room}> • {roomName}</span>}
          </span>
          {earpieceMode && (
            <span className={css.ear}>
              <Icon of={Phone} size={12} />
              Ухо
            </span>
          )}
        </button>
        <span className={css.time}>
          {formatMediaSec(currentTime)} / {formatMediaSec(duration)}
        </span>
        {failed ? (
          <span role="alert" className={css.failure}>
            {CANNOT_PLAY_TEXT}
          </span>
        ) : (
          <div {...seekBar} className={css.seek}>
            <i style={{ width: `${played}%` }} />
          </div>
        )}
      </div>
      <SpeedButton data-qel-mini-player-rate="true" />
      <IconButton
        icon={X}
        label="Закрыть плеер"
        className={css.close}
        onClick={() => globalVoicePlayer.stop()}
        data-qel-mini-player-close="true"
      />
    </div>
  );
}
