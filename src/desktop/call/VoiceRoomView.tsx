/*
 * Puts together the whole call view of a room: news, header, an optional side panel, the people
 * and the control bar. The inner view owns what the parts share, namely which panel is open, the
 * microphone test and the refs to the header's buttons, and hands them down. The call's own state
 * is read from the voice store and outlives this view. Changing the room remounts the inner view
 * through its key, which closes the panel and starts with fresh local state.
 */
import { Headphones } from 'lucide-react';
import { useRef, useState } from 'react';
import type { Room } from '../../../protocol/records';
import { useVoiceBotPanel } from '../../bots/voice/onDemand';
import { CallNews } from '../../calls/screens/CallNews';
import { hasVideo, VideoTiles } from '../../calls/screens/VideoTiles';
import { problemInRoom } from '../../calls/session/callState';
import { useVoice } from '../../calls/session/useVoice';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { Notice } from '../../widgets/kit/Notice';
import { useEscapeHandler } from '../../widgets/overlays/useEscapeHandler';
import { CallHeader, type SidePanel } from './CallHeader';
import { ControlBar } from './ControlBar';
import { DevicesPanel } from './DevicesPanel';
import { ParticipantCard } from './ParticipantCard';
import { useCallDevices } from './useCallDevices';
import { useMicTest } from './useMicTest';
import css from './VoiceRoomView.module.css';

/** A room's call, before joining and in it. The call lives in `voice`: this view may come and go. */
export function VoiceRoomView({ room }: { room: Room }) {
  // The microphone test and the open panel belong to one room.
  return <View key={room.id} room={room} />;
}

function View({ room }: { room: Room }) {
  // The header attaches both refs to its buttons. They are held here because closing a panel has
  // to return the focus to the button that belongs to it.
  const devicesButton = useRef<HTMLButtonElement>(null);
  const botButton = useRef<HTMLButtonElement>(null);
  // One value for both panels, so opening one replaces the other.
  const [panel, setPanel] = useState<SidePanel | null>(null);
  const micTest = useMicTest();
  // Whether the test is on is passed along, because the device list is read anew when that
  // changes.
  const { devices, askForNames } = useCallDevices(micTest.isOn);
  const callProblem = useVoice((state) => problemInRoom(state, room.id));
  // The test's problem hides the call's until it is cleared. The call's problem is asked for by
  // room id, so that it can be matched to this room.
  const problem = micTest.problem ?? callProblem;

  const closePanel = () => {
    setPanel(null);
    // `panel` still holds the value from this render, since `setPanel` takes effect with the next
    // one. It therefore names the panel being closed.
    (panel === 'bot' ? botButton : devicesButton).current?.focus();
  };
  const togglePanel = (chosen: SidePanel) => {
    // Asks for the device names when the devices panel is opening, not when the same press closes
    // it. The promise isn't awaited, so the panel opens at once and the names come in later.
    if (chosen === 'devices' && panel !== chosen) void askForNames();
    // Choosing the open panel closes it. With 'bot' open, 'devices' gives 'devices', and a second
    // press gives null.
    setPanel(panel === chosen ? null : chosen);
  };

  // When it can't be loaded, the person may be elsewhere by then: the focus stays there.
  const BotPanel = useVoiceBotPanel(panel === 'bot', () => setPanel(null));
  // Escape is handled only while a panel is open, and closes it in the same way as the bot panel's
  // own close action, focus included.
  useEscapeHandler(panel !== null, closePanel);

  return (
    <section className={css.view} aria-label="Звонок">
      <CallNews callId={room.id} participants={room.voiceParticipants} />
      <CallHeader
        room={room}
        micTest={micTest}
        devicesButton={devicesButton}
        botButton={botButton}
        panel={panel}
        onTogglePanel={togglePanel}
      />
      <div className={css.body}>
        {panel === 'devices' && <DevicesPanel devices={devices} micTest={micTest} problem={problem} />}
        {BotPanel && <BotPanel roomId={room.id} onClose={closePanel} />}
        <div className={css.middle}>
          {problem && <ErrorLine>{problem}</ErrorLine>}
          <People room={room} onOpenBot={() => setPanel('bot')} />
        </div>
      </div>
      <ControlBar roomId={room.id} micTest={micTest} />
    </section>
  );
}

/**
 * Shows the video tiles, if there are any, above the cards. Cards are keyed by socket id, so each
 * connection keeps its own card when the list changes. Opening the bot from a card sets the panel
 * instead of toggling it, so a second press leaves it open.
 */
function People({ room, onOpenBot }: { room: Room; onOpenBot: () => void }) {
  // Video may also come from the person's own devices, so this is asked of the voice state and not
  // of the participant list.
  const isVideoShown = useVoice(hasVideo);
  const participants = room.voiceParticipants;

  return (
    <div className={css.scroller}>
      {isVideoShown && (
        <div className={css.stage} data-qel-voice-video-stage="true">
          <VideoTiles participants={participants} ownScreenBadge="Ваш экран" mark="data-qel-voice-video-tile" />
        </div>
      )}
      {participants.length > 0 ? (
        <div className={css.people}>
          {participants.map((participant) => (
            <ParticipantCard key={participant.socketId} participant={participant} onOpenBot={onOpenBot} />
          ))}
        </div>
      ) : (
        <Notice icon={Headphones} title="В голосовом канале пока никого нет">
          Нажмите «Подключиться к голосу», чтобы начать общение
        </Notice>
      )}
    </div>
  );
}
