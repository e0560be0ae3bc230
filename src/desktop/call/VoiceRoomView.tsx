import { Headphones } from 'lucide-react';
import { type DragEvent, useRef, useState } from 'react';
import type { Room } from '../../../protocol/records';
import { hasVideo, VideoTiles } from '../../calls/screens/VideoTiles';
import { problemInRoom } from '../../calls/session/callState';
import { useVoice } from '../../calls/session/useVoice';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { Notice } from '../../widgets/kit/Notice';
import { useEscapeHandler } from '../../widgets/overlays/useEscapeHandler';
import { CallHeader } from './CallHeader';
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
  const devicesButton = useRef<HTMLButtonElement>(null);
  const [isPanelOpen, setPanelOpen] = useState(false);
  const micTest = useMicTest();
  const { devices, askForNames } = useCallDevices(micTest.isOn);
  const callProblem = useVoice((state) => problemInRoom(state, room.id));
  const problem = micTest.problem ?? callProblem;

  useEscapeHandler(isPanelOpen, () => {
    setPanelOpen(false);
    devicesButton.current?.focus();
  });

  const togglePanel = () => {
    if (!isPanelOpen) void askForNames();
    setPanelOpen(!isPanelOpen);
  };

  return (
    <section className={css.view} aria-label="Звонок" onDragOver={refuseDrop} onDrop={refuseDrop}>
      <CallHeader
        room={room}
        micTest={micTest}
        devicesButton={devicesButton}
        isPanelOpen={isPanelOpen}
        onTogglePanel={togglePanel}
      />
      <div className={css.body}>
        {isPanelOpen && <DevicesPanel devices={devices} micTest={micTest} problem={problem} />}
        <div className={css.middle}>
          {problem && <ErrorLine>{problem}</ErrorLine>}
          <People room={room} />
        </div>
      </div>
      <ControlBar roomId={room.id} micTest={micTest} />
    </section>
  );
}

/** The browser would open a dropped file in place of the page, and the call would end. */
function refuseDrop(event: DragEvent): void {
  event.preventDefault();
  event.dataTransfer.dropEffect = 'none';
}

function People({ room }: { room: Room }) {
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
            <ParticipantCard key={participant.socketId} participant={participant} />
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
