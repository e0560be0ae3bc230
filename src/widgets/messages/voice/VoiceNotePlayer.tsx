import { Phone } from 'lucide-react';
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import type { Message } from '../../../../protocol/records';
import { Icon } from '../../kit/Icon';
import { useSession } from '../../session/SessionProvider';
import { openEarpiece } from './earpiece';
import { globalVoicePlayer, useGlobalVoicePlayer } from './globalVoicePlayer';
import { onMediaEvent, type VoiceAutoplayDetail } from './mediaEvents';
import { SpeedButton } from './SpeedButton';
import { usePlayback } from './usePlayback';
import { useWaveform } from './useWaveform';
import css from './VoiceNotePlayer.module.css';
import { VoiceNoteView } from './VoiceNoteView';
import { describeSpeaker } from './voiceQueue';

export interface VoiceEndedDetail {
  messageId: string;
  fileUrl: string;
  roomId: string;
  playbackContext: string;
  /** It ended in the phone's earpiece. */
  wasEarpiece: boolean;
}

export interface VoiceNotePlayerProps {
  message: Message;
  /** "chat:<roomId>" or "history:<roomId>". */
  playbackContext: string;
  /** The address of the opened file. */
  fileUrl: string;
  roomName: string;
  isOwn: boolean;
  isOutgoing?: boolean;
  sinkId?: string;
  /** Its turn had come before its file was here. */
  autoPlayOnMount?: boolean;
  onAutoPlayConsumed?: () => void;
  /** It was started; whether it can play is not known yet. */
  onPlay?: () => void;
  /** Some of it has played, here or in the bar. */
  onHeard?: () => void;
  onEnded?: (detail: VoiceEndedDetail) => void;
}

/** A voice note in its message. While it plays, the bar at the top shows it too and takes it over when the message leaves the screen. */
export function VoiceNotePlayer({
  message,
  playbackContext,
  fileUrl,
  roomName,
  isOwn,
  isOutgoing,
  sinkId,
  autoPlayOnMount = false,
  onAutoPlayConsumed,
  onPlay,
  onHeard,
  onEnded,
}: VoiceNotePlayerProps) {
  const session = useSession();
  const root = useRef<HTMLDivElement>(null);
  const [wasStarted, setStarted] = useState(false);
  const { bars, duration } = useWaveform({ url: fileUrl, length: message.duration, seed: message.fileUrl }, wasStarted);
  const [playback, { place, time, length, failed }] = usePlayback({
    length: duration || message.duration,
    sinkId,
    openEarpiece,
    onStart: () => {
      setStarted(true);
      onPlay?.();
    },
    onHeard,
    onEnded: (wasEarpiece) =>
      onEnded?.({ messageId: message.id, fileUrl, roomId: message.roomId, playbackContext, wasEarpiece }),
  });
  const isAtEar = place === 'to-ear' || place === 'at-ear';
  const senderName = describeSpeaker(message, isOwn);

  const updateBar = useEffectEvent(() => {
    const isShown = globalVoicePlayer.getState().track?.id === playback.id;
    if (!playback.isPlaying && !isShown) return;
    globalVoicePlayer.syncFromInlinePlayer(
      {
        id: playback.id,
        messageId: message.id,
        playbackContext,
        roomId: message.roomId,
        roomName,
        senderName,
        duration: length,
        openFile: () => session.openFile(message),
        onMarkListened: onHeard,
      },
      playback,
    );
  });
  useEffect(() => globalVoicePlayer.liveWith(session), [session]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what the bar shows
  useEffect(updateBar, [place, length, roomName, senderName]);
  // Before the element leaves the page: from then on it is silent.
  useLayoutEffect(() => () => globalVoicePlayer.handoffOnInlineUnmount(playback), [playback]);

  const startByItself = useEffectEvent(() => {
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    root.current?.scrollIntoView({ block: 'nearest', behavior: isCalm ? 'auto' : 'smooth' });
    playback.restart();
  });
  const takeTurn = useEffectEvent(() => {
    onAutoPlayConsumed?.();
    startByItself();
  });
  useEffect(() => {
    if (autoPlayOnMount && fileUrl) takeTurn();
  }, [autoPlayOnMount, fileUrl]);
  useEffect(() => {
    const listening = new AbortController();
    const onTurn = (next: VoiceAutoplayDetail) => {
      const isMeant = !next.playbackContext || next.playbackContext === playbackContext;
      if (next.messageId === message.id && isMeant) startByItself();
    };
    onMediaEvent('qel:voice-autoplay', onTurn, listening.signal);
    return () => listening.abort();
  }, [message.id, playbackContext]);

  // It goes on in the bar since its list was left: back here, it is the same note.
  const away = useGlobalVoicePlayer((state) => {
    const { track } = state;
    const isSame = track?.messageId === message.id && track.playbackContext === playbackContext;
    return isSame && track.id !== playback.id ? state : null;
  });
  const shown = away
    ? { playing: away.playing, time: away.currentTime, length: away.duration, failed: away.failed }
    : { playing: place !== 'paused', time, length, failed };
  const toggle = () => {
    if (away?.playing) return globalVoicePlayer.togglePlayPause();
    if (away) playback.seek(away.currentTime);
    playback.toggle();
  };
  const seek = (seconds: number) => (away ? globalVoicePlayer.seek(seconds) : playback.seek(seconds));

  return (
    <VoiceNoteView
      ref={root}
      {...shown}
      bars={bars}
      onToggle={toggle}
      onSeek={seek}
      isOutgoing={isOutgoing}
      isNew={!isOwn && !message.isListened}
      facts={
        <>
          {isAtEar && (
            <span className={css.ear} title="Воспроизведение через разговорный динамик" data-qel-earpiece-active="true">
              <Icon of={Phone} size={12} />
              Ухо
            </span>
          )}
          {isOwn && <span>{message.isListened ? 'Прослушано' : 'Не прослушано'}</span>}
        </>
      }
      data-qel-voice-player-id={message.id}
      data-qel-voice-playing={shown.playing}
    >
      <SpeedButton />
      {/* biome-ignore lint/a11y/useMediaCaption: a voice has none */}
      <audio ref={playback.attach} src={fileUrl || undefined} preload="metadata" hidden />
    </VoiceNoteView>
  );
}
