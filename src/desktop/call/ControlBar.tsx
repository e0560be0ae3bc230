/*
 * Draws the bar under a call view, with the microphone level and noise suppression on one side and
 * either the join button or the row of call keys on the other. The voice state decides which of
 * the two is mounted, and presses go to `voice`, to the shared audio preferences or, for joining,
 * to the frame. Values that change often are read in small components of their own, so that the
 * bar doesn't render with them. When joining or leaving swaps the buttons, an effect brings the
 * keyboard focus back into the bar.
 */
import {
  CircleDot,
  Headphones,
  Mic,
  MicOff,
  Phone,
  PhoneOff,
  ScreenShare,
  SwitchCamera,
  Video,
  VolumeX,
} from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useStore } from 'zustand';
import { audioPreferences, useAudioPreference } from '../../calls/audioPreferences';
import type { ShownMicrophoneTest } from '../../calls/microphoneTest/useMicrophoneTest';
import { AbsentKey, CallKey } from '../../calls/screens/CallKey';
import { LevelMeter } from '../../calls/screens/LevelMeter';
import { NoiseStrength } from '../../calls/screens/NoiseStrength';
import { useSecondsSince } from '../../calls/screens/useSecondsSince';
import { useVoice } from '../../calls/session/useVoice';
import { voice } from '../../calls/session/voice';
import { Switch } from '../../widgets/fields/Switch';
import { formatCallDuration } from '../../widgets/format/times';
import { Button } from '../../widgets/kit/Button';
import { useFrame } from '../frame';
import css from './ControlBar.module.css';

interface ControlBarProps {
  roomId: string;
  /**
   * The parent's test object, already switched to the call's own microphone once joined, so its
   * `level` fits both phases.
   */
  micTest: ShownMicrophoneTest;
}

/** The bottom of the call view: sound on the left, the call's buttons on the right. */
export function ControlBar({ roomId, micTest }: ControlBarProps) {
  const { joinCall } = useFrame();
  // Wraps the side that is swapped, so the focus can be put on its first button whichever content
  // is mounted.
  const keys = useRef<HTMLDivElement>(null);
  const joined = useVoice((state) => state.joined);
  const connecting = useVoice((state) => state.connecting);
  const muted = useVoice((state) => state.muted);
  // Joined wins over connecting: with both flags true the phase is 'joined'. One value instead of
  // two flags lets the effect below run once for a change of phase.
  const phase = (joined && 'joined') || (connecting ? 'connecting' : 'idle');
  // Starts out equal to the first phase, so mounting the bar doesn't count as a change and takes
  // no focus.
  const shownPhase = useRef(phase);

  // Joining and leaving remove the button that was pressed. The focus goes to the one that takes its place.
  useEffect(() => {
    // Must be compared before the next line overwrites the ref.
    const hasChanged = shownPhase.current !== phase;
    shownPhase.current = phase;
    // A focused button that is removed leaves the focus on the body. If something else has the
    // focus by now, the person has moved on and it stays there. The first button is the microphone
    // key after joining and the join button after leaving.
    if (hasChanged && document.activeElement === document.body) keys.current?.querySelector('button')?.focus();
  }, [phase]);

  // The level shows for an unmuted microphone in the call, and before the call while the test is
  // on. Joined and muted hides it, even if the person is listening to themselves.
  return (
    <div className={css.bar}>
      <div className={css.sound}>
        {(joined ? !muted : micTest.isOn) && <MicLevel level={micTest.level} />}
        <NoiseSuppression />
      </div>
      <div ref={keys} className={joined ? css.keys : css.join}>
        {joined ? (
          <Keys />
        ) : (
          <Button look="call" size="large" icon={Phone} busy={connecting} onClick={() => joinCall(roomId)}>
            {connecting ? 'Подключение...' : 'Подключиться к голосу'}
          </Button>
        )}
      </div>
    </div>
  );
}

/** A component of its own, because it renders many times a second. */
function MicLevel({ level }: Pick<ShownMicrophoneTest, 'level'>) {
  // `level` is a store and not a number. Subscribing to it here keeps its updates out of
  // ControlBar.
  const percent = useStore(level);
  return (
    <div className={css.level}>
      <span>Чувствительность микрофона:</span>
      <LevelMeter level={percent} />
    </div>
  );
}

/**
 * Reads and writes the shared preferences, so this switch and the one in the devices panel show
 * the same value. The strength control is mounted only while suppression is on.
 */
function NoiseSuppression() {
  const isOn = useAudioPreference('noiseSuppression');
  const level = useAudioPreference('noiseSuppressionLevel');
  return (
    <div className={css.noise}>
      <p>
        <b>Шумоподавление</b>
        <small>{isOn ? `Включено • Сила ${level}%` : 'Выключено'}</small>
      </p>
      <Switch
        bare
        label="Шумоподавление"
        checked={isOn}
        onChange={(noiseSuppression) => audioPreferences.set({ noiseSuppression })}
      />
      {isOn && <NoiseStrength label="Сила шумоподавления" sliderFirst />}
    </div>
  );
}

/**
 * The keys of a joined call. The microphone key has to stay first, because the bar focuses its
 * first button after joining. While the camera is off, AbsentKey fills the place of the key that
 * switches cameras, so the keys after it don't move.
 */
function Keys() {
  const muted = useVoice((state) => state.muted);
  const deafened = useVoice((state) => state.deafened);
  const cameraOn = useVoice((state) => state.cameraOn);
  const screenOn = useVoice((state) => state.screenOn);
  // Caption and label tell the present state, and the title tells what a press does: when muted,
  // 'Микр. выкл' goes with the title 'Включить микрофон'.
  const microphoneText = muted ? 'Микр. выкл' : 'Микрофон';
  const soundText = deafened ? 'Звук выкл' : 'Звук';

  return (
    <>
      <CallKey
        icon={muted ? MicOff : Mic}
        caption={microphoneText}
        label={microphoneText}
        title={muted ? 'Включить микрофон' : 'Выключить микрофон'}
        tone={muted ? 'off' : undefined}
        onClick={() => voice.toggleMute()}
      />
      <CallKey
        icon={deafened ? VolumeX : Headphones}
        caption={soundText}
        label={soundText}
        title={deafened ? 'Включить звук' : 'Выключить звук'}
        tone={deafened ? 'warn' : undefined}
        onClick={() => voice.toggleDeafen()}
      />
      <CallKey
        icon={Video}
        caption="Камера"
        label={cameraOn ? 'Выключить камеру' : 'Включить камеру'}
        tone={cameraOn ? 'run' : undefined}
        data-qel-voice-camera="true"
        onClick={() => voice.toggleCamera()}
      />
      {cameraOn ? (
        <CallKey
          icon={SwitchCamera}
          label="Переключить камеру"
          title="Переключить камеру (фронтальная / основная)"
          data-qel-voice-switch-cam="true"
          onClick={() => voice.switchCamera()}
        />
      ) : (
        <AbsentKey icon={SwitchCamera} />
      )}
      <RecordKey />
      <CallKey
        icon={ScreenShare}
        caption={screenOn ? 'Экран ВКЛ' : 'Экран'}
        label={screenOn ? 'Остановить демонстрацию экрана' : 'Демонстрация экрана'}
        tone={screenOn ? 'live' : undefined}
        data-qel-voice-screen="true"
        onClick={() => voice.toggleScreenShare()}
      />
      <CallKey
        icon={PhoneOff}
        caption="Выйти"
        label="Выйти из голосового канала"
        title="Отключиться"
        tone="leave"
        onClick={() => voice.leave()}
      />
    </>
  );
}

/**
 * Reads the recording time by itself, so the other keys don't render with the passing seconds.
 */
function RecordKey() {
  const recording = useVoice((state) => state.recording);
  // Called whether or not a recording runs, since hooks can't be conditional. The caption uses the
  // seconds only while `recording` is true.
  const seconds = useSecondsSince(useVoice((state) => state.recordingStartedAt));
  return (
    <CallKey
      icon={CircleDot}
      caption={recording ? `REC ${formatCallDuration(seconds)}` : 'Запись'}
      label={recording ? 'Остановить запись звонка' : 'Запись звонка'}
      tone={recording ? 'record' : undefined}
      data-qel-voice-record-btn="true"
      onClick={() => voice.toggleRecording()}
    />
  );
}
