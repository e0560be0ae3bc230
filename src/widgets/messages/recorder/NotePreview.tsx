/*
 * Plays back a finished recording before it is sent, as a voice line with a waveform or as a round
 * video. The blob first gets an object URL, and the player is mounted once that exists.
 * `usePlayback` then holds the state and is attached to the hidden audio or the video element, so
 * the buttons talk to it and not to the element. The recorded duration goes in as the length to
 * start from.
 */
import { Pause, Play } from 'lucide-react';
import { useEffect, useState } from 'react';
import { formatMediaSec } from '../../format/times';
import { Icon } from '../../kit/Icon';
import { describeProgress } from '../voice/mediaTime';
import { ProgressRing } from '../voice/ProgressRing';
import { CANNOT_PLAY_TEXT } from '../voice/playback';
import { usePlayback } from '../voice/usePlayback';
import { useWaveform } from '../voice/useWaveform';
import { VoiceNoteView } from '../voice/VoiceNoteView';
import css from './NotePreview.module.css';
import type { NoteMode, RecordedNote } from './recordedNote';

interface NotePreviewProps {
  note: RecordedNote;
  mode: NoteMode;
}

/** What was recorded, before it is sent. */
export function NotePreview({ note, mode }: NotePreviewProps) {
  // The URL is made in an effect, so the first render has none. Waiting for it keeps the players
  // from mounting without a source.
  const url = useObjectUrl(note.recording);
  if (!url) return null;
  return mode === 'video_note' ? <CirclePreview url={url} note={note} /> : <VoicePreview url={url} note={note} />;
}

function VoicePreview({ url, note: { recording, duration } }: { url: string; note: RecordedNote }) {
  // `duration` was measured while recording. It is passed on because a file straight from a
  // recorder may not tell its length until it has been played through.
  const [playback, { place, time, length, failed }] = usePlayback({ length: duration, isPreview: true });
  const { bars } = useWaveform({ url, length: duration, seed: '' }, true);
  return (
    <>
      <div className={css.voice}>
        <VoiceNoteView
          playing={place !== 'paused'}
          time={time}
          length={length}
          failed={failed}
          bars={bars}
          onToggle={() => playback.toggle()}
          onSeek={(seconds) => playback.seek(seconds)}
        >
          {/* biome-ignore lint/a11y/useMediaCaption: a voice has none */}
          <audio ref={playback.attach} src={url} hidden />
        </VoiceNoteView>
      </div>
      <p className={css.fact}>
        Длительность: {formatMediaSec(duration)}
        {recording.type.includes('opus') && ' • Opus 96 кбит/с'}
      </p>
    </>
  );
}

function CirclePreview({ url, note: { duration } }: { url: string; note: RecordedNote }) {
  const [playback, { place, time, length, failed }] = usePlayback({ length: duration, isPreview: true });
  // Whatever isn't paused counts as playing, so the button already offers a pause while the sound
  // is still on its way.
  const playing = place !== 'paused';
  return (
    <button
      type="button"
      className={css.circle}
      aria-label={playing ? 'Пауза предпросмотра' : 'Воспроизвести предпросмотр'}
      onClick={() => playback.toggle()}
    >
      {/* biome-ignore lint/a11y/useMediaCaption: one's own recording */}
      <video ref={playback.attach} src={url} playsInline />
      <ProgressRing size={256} radius={123} width={4} part={length > 0 ? time / length : 0} />
      <span className={playing ? css.pause : css.play}>
        <Icon of={playing ? Pause : Play} solid />
      </span>
      <span className={css.time}>{failed ? CANNOT_PLAY_TEXT : describeProgress({ time, length, playing })}</span>
    </button>
  );
}

function useObjectUrl(file: Blob): string {
  const [url, setUrl] = useState('');
  useEffect(() => {
    // The browser keeps the blob alive as long as its URL exists, so the cleanup revokes it when
    // the file changes or the preview goes away.
    const created = URL.createObjectURL(file);
    setUrl(created);
    return () => URL.revokeObjectURL(created);
  }, [file]);
  return url;
}
