/*
 * Covers the whole display with the running call and lets one minimise it, leave it, or open the
 * device and bot sheets. The screen component owns just the flags for the two sheets; the call
 * itself lives in the voice session, and each part subscribes to the piece it shows. The bot sheet
 * can be opened from the header or from a bot's tile, so both get the same callback. Minimising
 * leaves the call running, while leaving ends one's part in it and then minimises.
 */
import { Bot, ChevronDown } from 'lucide-react';
import { useRef, useState } from 'react';
import { useHasVoiceBot, useVoiceBotPanel } from '../../bots/voice/onDemand';
import { PulsingDot } from '../../bots/voice/screens/PulsingDot';
import type { VoiceLinkStats } from '../../calls/manager/link/statistics';
import { CallNews } from '../../calls/screens/CallNews';
import { LevelMeter } from '../../calls/screens/LevelMeter';
import { LinkQuality } from '../../calls/screens/LinkQuality';
import { OnAirSign } from '../../calls/screens/OnAirSign';
import { userOf } from '../../calls/screens/participants';
import { useSecondsSince } from '../../calls/screens/useSecondsSince';
import { hasVideo, VideoTiles } from '../../calls/screens/VideoTiles';
import { isOnAir } from '../../calls/session/callState';
import { useCallRoom, useMicLevel, useVoice } from '../../calls/session/useVoice';
import { voice } from '../../calls/session/voice';
import { haptic } from '../../core/native/haptic';
import { useChosenDevice } from '../../devices/chosenDevices';
import { useAudioDevices } from '../../devices/useAudioDevices';
import type { KnownUser } from '../../people/completeUser';
import { formatDuration } from '../../widgets/format/times';
import { classes } from '../../widgets/kit/classes';
import { IconButton } from '../../widgets/kit/IconButton';
import { useDismissal } from '../../widgets/overlays/useDismissal';
import { FRONT_LAYER, IsInFront } from '../../widgets/panels/Overlay';
import { Sheet } from '../../widgets/panels/Sheet';
import { useFocusTrap } from '../../widgets/panels/useFocusTrap';
import { CallPanel } from './CallPanel';
import { DevicesSheet } from './DevicesSheet';
import { ParticipantTile } from './ParticipantTile';
import { RoomFace } from './RoomFace';
import css from './VoiceCallScreen.module.css';

interface VoiceCallScreenProps {
  /** The call goes on. */
  onMinimize: () => void;
  onOpenUser: (user: KnownUser) => void;
}

/** The running call over the whole screen: people above, controls below. */
export default function VoiceCallScreen({ onMinimize, onOpenUser }: VoiceCallScreenProps) {
  const screen = useRef<HTMLDivElement>(null);
  const joined = useVoice((state) => state.joined);
  // CallPanel gets a label only if this device is in the current list and is not 'default'. For
  // 'default', or for a chosen device that is no longer listed, the label is undefined.
  const outputId = useChosenDevice('outputId');
  const [devicesShown, setDevicesShown] = useState(false);
  const [botShown, setBotShown] = useState(false);
  // The second argument is a key that changes on joining and on opening or closing the sheet, for
  // example from 'false false' to 'true false' and then 'true true'. Browsers withhold device
  // names until microphone access is granted, so a list read before joining may lack them.
  const devices = useAudioDevices('call', `${joined} ${devicesShown}`);
  // Uses the same layer number as the screen's zIndex below; the two should change together.
  useFocusTrap(screen, FRONT_LAYER);
  // Otherwise the press would go to a search or a panel that is open under this screen.
  useDismissal(true, onMinimize);

  const openBot = () => {
    haptic();
    setBotShown(true);
  };
  // onMinimize alone would hide the screen and leave the call running, so the session is left
  // first.
  const leave = () => {
    voice.leave();
    onMinimize();
  };

  // The sheets are rendered inside IsInFront because they open from this screen and have to appear
  // above it, while sheets opened earlier stay beneath. They are mounted only while shown, so
  // closing one drops its local state.
  return (
    <div
      ref={screen}
      className={css.screen}
      role="dialog"
      aria-modal="true"
      aria-label="Звонок"
      tabIndex={-1}
      style={{ zIndex: FRONT_LAYER }}
    >
      <div className="qel-chat-pattern-layer" />
      <Head onMinimize={onMinimize} onOpenBot={openBot} />
      <People onOpenUser={onOpenUser} onOpenBot={openBot} />
      <CallPanel
        outputLabel={devices.outputs.find(({ id }) => id === outputId && id !== 'default')?.label}
        onChooseDevice={() => setDevicesShown(true)}
        onLeave={leave}
      />
      <IsInFront value={true}>
        {devicesShown && <DevicesSheet devices={devices} onClose={() => setDevicesShown(false)} />}
        {botShown && <BotSheet onClose={() => setBotShown(false)} />}
      </IsInFront>
    </div>
  );
}

function BotSheet({ onClose }: { onClose: () => void }) {
  const roomId = useVoice((state) => state.roomId);
  // Called before the early return, as hooks must be. Until both the panel and a room id are there
  // nothing is drawn, but botShown in the parent stays true, so the sheet appears as soon as they
  // arrive.
  const BotPanel = useVoiceBotPanel(true, onClose);
  if (!roomId || !BotPanel) return null;
  return (
    <Sheet open title="Голосовой AI-бот" onClose={onClose}>
      <BotPanel roomId={roomId} compact />
    </Sheet>
  );
}

interface OpensBot {
  onOpenBot: () => void;
}

function Head({ onMinimize, onOpenBot }: Pick<VoiceCallScreenProps, 'onMinimize'> & OpensBot) {
  const hasBot = useHasVoiceBot(useVoice((state) => state.roomId));
  const name = useCallRoom()?.displayName ?? 'Голосовой канал';
  const onAir = useVoice(isOnAir);
  const problem = useVoice((state) => state.micError);
  // The hook runs in every state, but its figure is shown only once on air. Before that the line
  // says 'Подключение...' and the link quality is left out.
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
            {onAir && <LinkQuality formatFigures={formatFigures} />}
          </p>
        </div>
        <span className={classes(css.bot, hasBot && css.live)}>
          <IconButton icon={Bot} label="Голосовой AI-бот" data-qel-mobile-voice-bot-toggle="true" onClick={onOpenBot} />
          {hasBot && <PulsingDot />}
        </span>
      </div>
      {problem && (
        <p className={css.problem} role="alert">
          {problem}
        </p>
      )}
    </header>
  );
}

/**
 * A rate of 96, a round trip of 140 and a loss of 0.4 give "96k • 140ms • -0.4%". A null round
 * trip and zero loss turn into null-like gaps that the filter removes, leaving "96k". The explicit
 * null check keeps a round trip of 0 visible as "0ms".
 */
function formatFigures({ bitrateKbps, rttMs, packetLossPct }: VoiceLinkStats): string {
  const figures = [`${bitrateKbps}k`, rttMs !== null && `${rttMs}ms`, packetLossPct > 0 && `-${packetLossPct}%`];
  return figures.filter(Boolean).join(' • ');
}

function People({ onOpenUser, onOpenBot }: Pick<VoiceCallScreenProps, 'onOpenUser'> & OpensBot) {
  const room = useCallRoom();
  const isVideoShown = useVoice(hasVideo);
  // Without a room the list is empty, so the text about an empty call is shown, just without a
  // room picture.
  const participants = room?.voiceParticipants ?? [];

  // Tiles are keyed by socket first, so one user connected from two devices gets two separate
  // tiles; userId steps in when the socket id is empty. isAlone looks at the whole list, bots
  // included, so one person with a bot gets the smaller tiles. A bot's tile opens the bot sheet,
  // anyone else's goes to onOpenUser.
  return (
    <div className={classes(css.body, !isVideoShown && css.voicesOnly)}>
      {room && <CallNews callId={room.id} participants={participants} />}
      {isVideoShown && (
        <div className={css.stage} data-qel-mobile-video-stage="true">
          <VideoTiles participants={participants} ownScreenBadge="Экран" mark="data-qel-mobile-video-tile" />
        </div>
      )}
      {participants.length > 0 ? (
        <div className={css.people}>
          {participants.map((participant) => (
            <ParticipantTile
              key={participant.socketId || participant.userId}
              participant={participant}
              isAlone={participants.length === 1}
              onOpen={participant.isBot ? onOpenBot : () => onOpenUser(userOf(participant))}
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
  // Muting or leaving unmounts the meter, and with it the subscription to the level. The result is
  // then false, which React renders as nothing.
  const isSending = useVoice(({ joined, muted }) => joined && !muted);
  return isSending && <MicLevel />;
}

/** A component of its own, because it renders many times a second. */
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
