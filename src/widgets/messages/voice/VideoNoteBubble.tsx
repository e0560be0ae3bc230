/*
 * Shows a round video note that plays inside its message. The circle is one large button that
 * toggles the playback; usePlayback works on the video element it gets through the ref and returns
 * the place, time, length and failure from which the icon, ring and texts are drawn. The speed
 * button and the sending time stand below, outside that button.
 */
import { Play, Video, Volume2 } from 'lucide-react';
import { useState } from 'react';
import { MAX_SHOWN_PIXELS } from '../../../../protocol/limits';
import { endLargeFilm } from '../../kit/endLargeFilm';
import { Icon } from '../../kit/Icon';
import { ReadMark } from '../../kit/ReadMark';
import { describeProgress } from './mediaTime';
import { ProgressRing } from './ProgressRing';
import { CANNOT_PLAY_TEXT } from './playback';
import { SpeedButton } from './SpeedButton';
import { usePlayback } from './usePlayback';
import css from './VideoNoteBubble.module.css';

interface VideoNoteBubbleProps {
  /**
   * While it is empty, the video gets no src attribute at all.
   */
  fileUrl: string;
  duration: number;
  timeStr: string;
  isOwn: boolean;
  isRead: boolean;
  /** Somebody watched it. */
  isListened: boolean;
  sinkId?: string;
  /** It was started, and some of it has really played. */
  onPlay?: () => void;
}

export function VideoNoteBubble({
  fileUrl,
  duration,
  timeStr,
  isOwn,
  isRead,
  isListened,
  sinkId,
  onPlay,
}: VideoNoteBubbleProps) {
  const [playback, { place, time, length, failed }] = usePlayback({ length: duration, sinkId, onHeard: onPlay });
  // Any place other than 'paused' counts as playing.
  const playing = place !== 'paused';
  // A person's own note is not new to them, even when nobody has watched it yet.
  const isNew = !isOwn && !isListened;
  // Holds the address whose first picture has loaded, not a yes or no. When fileUrl changes to
  // another file, the comparison fails at once and the video loses its shown class until the new
  // data arrive, with no reset needed.
  const [shownUrl, setShownUrl] = useState('');

  // The ring gets 0 while the length is unknown, which avoids dividing by zero; 15 s of 60 s gives
  // 0.25. The word for playing replaces the time only when the note is paused at 0 and has no
  // length.
  return (
    <div className={css.note}>
      <button
        type="button"
        className={css.circle}
        aria-label={playing ? 'Пауза видеокружочка' : 'Воспроизвести видеокружочек'}
        aria-description={isNew ? 'Не просмотрено' : undefined}
        onClick={(event) => {
          // Keeps the press from also reaching click handlers around the bubble.
          event.stopPropagation();
          playback.toggle();
        }}
      >
        <span className={css.ground}>{!failed && <Icon of={Video} size={36} />}</span>
        {/* biome-ignore lint/a11y/useMediaCaption: people talk to each other */}
        <video
          ref={playback.attach}
          src={fileUrl || undefined}
          className={shownUrl === fileUrl ? css.shown : undefined}
          preload="metadata"
          playsInline
          onLoadedMetadata={({ currentTarget: film }) => endLargeFilm(film, MAX_SHOWN_PIXELS)}
          onLoadedData={() => setShownUrl(fileUrl)}
        />
        <ProgressRing size={224} radius={106} width={3.5} part={length > 0 ? time / length : 0} />
        <span className={css.time}>
          <Icon of={playing ? Volume2 : Play} size={12} solid={!playing} />
          {playing || time > 0 || length > 0 ? describeProgress({ time, length, playing }) : 'Воспроизвести'}
        </span>
        {isNew && <span className={css.new} title="Не просмотрено" />}
      </button>
      {failed && (
        <span role="alert" className={css.failure}>
          {CANNOT_PLAY_TEXT}
        </span>
      )}
      <div className={css.foot}>
        <SpeedButton />
        <span className={css.sent}>
          {timeStr}
          {isOwn && <ReadMark isRead={isRead} />}
        </span>
      </div>
    </div>
  );
}
