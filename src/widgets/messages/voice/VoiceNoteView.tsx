import { Pause, Play } from 'lucide-react';
import { type ComponentProps, type CSSProperties, type ReactNode, useRef } from 'react';
import { classes } from '../../kit/classes';
import { Icon } from '../../kit/Icon';
import colors from '../../look/bubble.module.css';
import { describeProgress } from './mediaTime';
import { CANNOT_PLAY_TEXT } from './playback';
import { useSeekBar } from './useSeekBar';
import css from './VoiceNoteView.module.css';

interface VoiceNoteViewProps extends ComponentProps<'div'> {
  playing: boolean;
  time: number;
  length: number;
  failed: boolean;
  bars: number[];
  onToggle: () => void;
  onSeek: (seconds: number) => void;
  isOutgoing?: boolean;
  /** Nobody here has listened to it yet. */
  isNew?: boolean;
  /** Small words after the time. */
  facts?: ReactNode;
  /** What stands at the end of the row, and the sounding element. */
  children: ReactNode;
}

/** How a voice note looks. It is pressed anywhere; the wave is for tapping and dragging to a place. */
export function VoiceNoteView({
  playing,
  time,
  length,
  failed,
  bars,
  onToggle,
  onSeek,
  isOutgoing,
  isNew,
  facts,
  children,
  ...attributes
}: VoiceNoteViewProps) {
  const wasPlaying = useRef(false);
  const wave = useSeekBar({
    label: 'Перемотать',
    time,
    length,
    onSeek,
    onGrab: () => {
      wasPlaying.current = playing;
    },
    // One that played may have come to its end under the finger.
    onRelease: () => playing || wasPlaying.current || onToggle(),
  });
  const played = length > 0 ? (time / length) * bars.length : 0;

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a larger place to press; its button has the keys and the name
    // biome-ignore lint/a11y/useKeyWithClickEvents: the same
    <div
      {...attributes}
      className={classes(
        css.note,
        isOutgoing ? css.outgoing : undefined,
        isOutgoing ? colors.outgoing : colors.incoming,
      )}
      onClick={(event) => {
        event.stopPropagation();
        onToggle();
      }}
    >
      <button
        type="button"
        className={css.play}
        aria-label={playing ? 'Пауза' : 'Воспроизвести'}
        aria-description={isNew ? 'Не прослушано' : undefined}
      >
        <Icon of={playing ? Pause : Play} size={20} solid />
        {isNew && <span className={css.new} title="Не прослушано" />}
      </button>
      <div className={css.body}>
        <div {...wave} className={css.wave} title="Перемотать">
          {bars.map((height, index) => (
            <i
              // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
              key={index}
              className={played > 0 && index <= played ? css.played : undefined}
              style={{ '--height': `${height}%` } as CSSProperties}
            />
          ))}
        </div>
        <div className={css.facts}>
          {failed ? (
            <span role="alert" className={css.failure}>
              {CANNOT_PLAY_TEXT}
            </span>
          ) : (
            <>
              <span>{describeProgress({ time, length, playing })}</span>
              {facts}
            </>
          )}
        </div>
      </div>
      {children}
    </div>
  );
}
