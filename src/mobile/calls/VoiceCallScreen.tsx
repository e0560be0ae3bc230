import { ChevronDown } from 'lucide-react';
import { useRef, useState } from 'react';
import type { User, VoiceParticipant } from '../../../protocol/records';
import { useAudioDevices } from '../../calls/microphone/useAudioDevices';
import { useAudioPreference } from '../../calls/preferences';
import { LevelMeter } from '../../calls/screens/LevelMeter';
import { OnAirSign } from '../../calls/screens/OnAirSign';
import { ParticipantTile } from '../../calls/screens/ParticipantTile';
import { RoomFace } from '../../calls/screens/RoomFace';
import { useSecondsSince } from '../../calls/screens/useSecondsSince';
import { hasVideo, VideoStage } from '../../calls/screens/VideoStage';
import { isOnAir } from '../../calls/session/callState';
import { useCallRoom, useMicLevel, useVoice } from '../../calls/session/useVoice';
import { voice } from '../../calls/session/voice';
import { formatDuration } from '../../widgets/format/times';
import { classes } from '../../widgets/kit/classes';
import { IconButton } from '../../widgets/kit/IconButton';
import { useHeldFocus } from '../../widgets/kit/useHeldFocus';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { CallPanel } from './CallPanel';
import { DevicesSheet } from './DevicesSheet';
import css from './VoiceCallScreen.module.css';

interface VoiceCallScreenProps {
  /** The call goes on. */
  onMinimize: () => void;
  onOpenUser: (user: Pick<User, 'id' | 'username' | 'displayName'> & Partial<User>) => void;
}

/** The running call over the whole screen: people above, the hand below. */
export default function VoiceCallScreen({ onMinimize, onOpenUser }: VoiceCallScreenProps) {
  const screen = useRef<HTMLDivElement>(null);
  const joined = useVoice((state) => state.joined);
  const outputId = useAudioPreference('outputId');
  const [devicesShown, setDevicesShown] = useState(false);
  const devices = useAudioDevices('call', `${joined} ${devicesShown}`);
  useHeldFocus(screen);

  const leave = () => {
    voice.leave();
    onMinimize();
  };

  return (
    <div ref={screen} className={css.screen} role="dialog" aria-modal="true" aria-label="Звонок" tabIndex={-1}>
      <div className="qel-chat-pattern-layer" />
      <Head onMinimize={onMinimize} />
      <People onOpenUser={onOpenUser} />
      <CallPanel
        outputLabel={devices.outputs.find(({ id }) => id === outputId && id !== 'default')?.label}
        onChooseDevice={() => setDevicesShown(true)}
        onLeave={leave}
      />
      {devicesShown && <DevicesSheet devices={devices} onClose={() => setDevicesShown(false)} />}
    </div>
  );
}

function Head({ onMinimize }: Pick<VoiceCallScreenProps, 'onMinimize'>) {
  const name = useCallRoom()?.displayName ?? 'Голосовой канал';
  const onAir = useVoice(isOnAir);
  const problem = useVoice((state) => state.micError);
  const seconds = useSecondsSince(useVoice((state) => state.startedAt));
  return (
    <header>
      <div className={css.head}>
        <IconButton icon={ChevronDown} label="Свернуть звонок" onClick={onMinimize} />
        <div>
          <p className={css.kind}>
            <OnAirSign />
            Голосовой канал QEL
          </p>
          <h1 className={css.room}>{name}</h1>
          <p className={css.status}>
            {onAir ? formatDuration(seconds) : 'Подключение...'}
            {onAir && <LinkQuality />}
          </p>
        </div>
      </div>
      {problem && (
        <p className={css.problem} role="alert">
          {problem}
        </p>
      )}
    </header>
  );
}

const QUALITY_WORDS = { excellent: 'Отличная связь', good: 'Хорошая связь', poor: 'Слабая связь' };

function LinkQuality() {
  const stats = useVoice((state) => state.connectionStats);
  const isDev = useSessionState(({ user }) => user?.isDev);
  if (!stats) return null;
  const { quality, bitrateKbps, rttMs, packetLossPct } = stats;
  const figures = [`${bitrateKbps}k`, rttMs !== null && `${rttMs}ms`, packetLossPct > 0 && `-${packetLossPct}%`];
  return (
    <span className={classes(css.quality, css[quality])}>
      {isDev ? figures.filter(Boolean).join(' • ') : QUALITY_WORDS[quality]}
    </span>
  );
}

function People({ onOpenUser }: Pick<VoiceCallScreenProps, 'onOpenUser'>) {
  const room = useCallRoom();
  const isVideoShown = useVoice(hasVideo);
  const participants = room?.voiceParticipants ?? [];
  const open = ({ userId, username, displayName, avatarUrl, avatarOriginalUrl, frameId }: VoiceParticipant) =>
    onOpenUser({
      id: userId,
      username,
      displayName,
      avatarUrl,
      avatarOriginalUrl,
      online: true,
      ...(frameId && { profileStyle: { frameId } }),
    });

  return (
    <div className={classes(css.body, !isVideoShown && css.voicesOnly)}>
      {isVideoShown && <VideoStage participants={participants} />}
      {participants.length > 0 ? (
        <div className={css.people}>
          {participants.map((participant) => (
            <ParticipantTile
              key={participant.socketId || participant.userId}
              participant={participant}
              isAlone={participants.length === 1}
              onOpen={open}
            />
          ))}
        </div>
      ) : (
        <div className={css.nobody}>
          {room && <RoomFace room={room} size={110} glow />}
          <h2>В звонке пока никого нет</h2>
          <p>Когда друзья с телефона или ПК подключатся к этому каналу, они появятся здесь.</p>
        </div>
      )}
      <Sensitivity />
    </div>
  );
}

function Sensitivity() {
  const isSending = useVoice(({ joined, muted }) => joined && !muted);
  return isSending && <MicLevel />;
}

/** Drawn anew many times a second, and nothing else with it. */
function MicLevel() {
  const level = useMicLevel();
  return (
    <div className={css.sensitivity}>
      <span>Чувствительность микрофона</span>
      <span>{level}%</span>
      <LevelMeter level={level} />
    </div>
  );
}
