/*
 * Provides gallery scenes of the mobile call screens, with made-up people and rooms and no real
 * connection. Two selects choose a scene and a view. The scene supplies the participants, which
 * reach the views through the session's rooms, and a patch for the global call store, which the
 * views read through their hooks. Both halves have to describe the same room, 'workshop', or the
 * call screen would not find its people.
 */
import { useLayoutEffect, useState } from 'react';
import type { OwnUser, Room, VoiceParticipant } from '../../../protocol/records';
import { callStore, outsideOfCall, type VoiceEngineState } from '../../calls/session/callState';
import { voice } from '../../calls/session/voice';
import { showStates } from '../../widgets/gallery/states';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { standInSession } from '../../widgets/testing/standInSession';
import { ActiveCallBanner } from './ActiveCallBanner';
import { CallRooms } from './CallRooms';
import VoiceCallScreen from './VoiceCallScreen';
import { VoiceLobbySheet } from './VoiceLobbySheet';

/**
 * The given state is spread last, so it can override the defaults. The cast allows fields to be
 * left out; a flag that is not given is undefined and counts as off. The socket id is built from
 * the user id, as in 'marina phone', and a remote video must use the same string to belong to that
 * person.
 */
const person = (userId: string, displayName: string, state: Partial<VoiceParticipant> = {}) =>
  ({ socketId: `${userId} phone`, userId, username: userId, displayName, ...state }) as VoiceParticipant;
const gleb = person('gleb', 'Глеб Орлов', { noiseSuppression: true });
const marina = person('marina', 'Марина Ветрова', { speaking: true });
const timur = person('timur', 'Тимур Саидов', { muted: true });
const sasha = person('sasha', 'Александра Вишневская-Долгорукова', { muted: true, deafened: true });
const bot = person('bot', 'Собеседник', { isBot: true, botStatus: 'thinking' });
/**
 * Ids run from 'guest 0' to 'guest 7', the names from 'Гость 1' to 'Гость 8'. Together with two
 * named people they make a list of ten, enough to try scrolling.
 */
const crowd = Array.from({ length: 8 }, (_, index) => person(`guest ${index}`, `Гость ${index + 1}`));

const room = (id: string, displayName: string, voiceParticipants: VoiceParticipant[] = [], type = 'voice') =>
  ({ id, displayName, type, voiceParticipants }) as Room;

/**
 * Makes a video stream without a camera: a coloured 640 × 360 picture with a white block on the
 * left, captured at no more than one frame a second. If the canvas gives no 2D context, the
 * drawing is skipped and a stream is still returned.
 */
function film(colour: string): MediaStream {
  const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 360 });
  const context = canvas.getContext('2d');
  if (context) {
    context.fillStyle = colour;
    context.fillRect(0, 0, 640, 360);
    context.fillStyle = '#fff';
    context.fillRect(40, 40, 180, 280);
  }
  return canvas.captureStream(1);
}

interface Scene {
  people: VoiceParticipant[];
  /**
   * A function rather than a ready object, so that streams are created and times are taken when
   * the scene is applied. A recording set to 42 seconds ago would otherwise be as old as the page.
   */
  call: () => Partial<VoiceEngineState>;
}

/**
 * Shared by several scenes, each of which adds its own quality. In the header these figures read
 * "96k • 140ms • -0.4%".
 */
const connectionStats = { rttMs: 140, packetLossPct: 0.4, bitrateKbps: 96, workletActive: true, peerCount: 2 };
const SCENES: Record<string, Scene> = {
  Трое: {
    people: [marina, gleb, timur],
    call: () => ({ connectionStats: { ...connectionStats, quality: 'excellent' } }),
  },
  'С ботом': { people: [marina, bot, gleb], call: () => ({}) },
  Подключение: { people: [], call: () => ({ joined: false, connecting: true, startedAt: 0 }) },
  Один: { people: [gleb], call: () => ({}) },
  'Камера и экран': {
    people: [marina, { ...gleb, muted: true }, sasha],
    call: () => ({
      muted: true,
      cameraOn: true,
      cameraStream: film('#6a4b3a'),
      remoteVideos: [{ socketId: 'marina phone', userId: 'marina', kind: 'screen', stream: film('#27435a') }],
      recording: true,
      recordingStartedAt: Date.now() - 42_000,
      connectionStats: { ...connectionStats, quality: 'good' },
    }),
  },
  'Без микрофона': {
    people: [sasha, gleb, ...crowd],
    call: () => ({
      muted: true,
      isListenOnly: true,
      micError: 'Микрофон недоступен — вы в режиме прослушивания.',
      connectionStats: { ...connectionStats, quality: 'poor' },
    }),
  },
};

const nothing = () => undefined;

function Calls() {
  const [name, setName] = useState('Трое');
  const [shown, setShown] = useState('screen');
  // SCENES is built once, so call keeps its identity between renders of the same scene. The effect
  // below depends on that: it runs on a change of scene, not on a change of view, and the timer
  // does not start over.
  const { people, call } = SCENES[name] ?? { people: [], call: () => ({}) };
  const workshop = room('workshop', 'Мастерская', people);
  const rooms = [
    workshop,
    room('neighbours', 'Соседи, Сосновая 14', [timur, sasha], 'text'),
    room('kitchen', 'Кухня'),
    room('long', 'Очень длинное название голосового канала, которое никуда не помещается'),
  ];
  // A layout effect runs before the browser paints, so the old scene's state is not seen with the
  // new people.
  useLayoutEffect(() => {
    const inCall = { roomId: 'workshop', joined: true, startedAt: Date.now() - 767_000 };
    // Later spreads win. outsideOfCall first clears what the previous scene set, such as its
    // camera or error; then comes a joined call that began 767 seconds ago, shown as 12 minutes 47
    // seconds; the scene goes last. That is how 'Подключение' turns joined back to false and
    // startedAt to 0.
    callStore.setState({ ...outsideOfCall, ...inCall, ...call() });
    voice.micLevel.setState(34, true);
  }, [call]);

  return (
    <SessionProvider session={standInSession({ user: { id: 'gleb', displayName: 'Глеб Орлов' } as OwnUser, rooms })}>
      <select value={name} onChange={(event) => setName(event.target.value)} aria-label="Сцена">
        {Object.keys(SCENES).map((scene) => (
          <option key={scene}>{scene}</option>
        ))}
      </select>
      <select value={shown} onChange={(event) => setShown(event.target.value)} aria-label="Экран">
        {['screen', 'lobby', 'rooms'].map((part) => (
          <option key={part}>{part}</option>
        ))}
      </select>
      <div style={{ position: 'relative', height: 844, margin: '0 -16px', overflow: 'hidden' }}>
        {shown === 'screen' && <VoiceCallScreen onMinimize={nothing} onOpenUser={nothing} />}
        {shown === 'lobby' && <VoiceLobbySheet room={workshop} onJoin={nothing} onClose={() => setShown('rooms')} />}
        {shown === 'rooms' && (
          <>
            <CallRooms onOpen={() => setShown('lobby')} />
            <ActiveCallBanner onOpen={() => setShown('screen')} />
          </>
        )}
      </div>
    </SessionProvider>
  );
}

export default showStates('Звонки', { Звонок: Calls });
