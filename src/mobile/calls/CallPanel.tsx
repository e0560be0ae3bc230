/*
 * Gives the call screen its controls in two parts: sound settings above, call keys below. The
 * sound part reads and writes audioPreferences, and the keys read the call's state through
 * useVoice and act on voice. Choosing an output device and leaving go to the caller through props.
 * The panel's only state of its own is whether the sound part is unfolded.
 */
import {
  AudioLines,
  ChevronDown,
  ChevronUp,
  CircleDot,
  HeadphoneOff,
  Headphones,
  Mic,
  MicOff,
  PhoneOff,
  ScreenShare,
  ScreenShareOff,
  SwitchCamera,
  Video,
  VideoOff,
  Volume2,
} from 'lucide-react';
import { useState } from 'react';
import { audioPreferences, useAudioPreference } from '../../calls/audioPreferences';
import { AbsentKey, CallKey } from '../../calls/screens/CallKey';
import { NoiseStrength } from '../../calls/screens/NoiseStrength';
import { useSecondsSince } from '../../calls/screens/useSecondsSince';
import { VolumeSlider } from '../../calls/screens/VolumeSlider';
import { useVoice } from '../../calls/session/useVoice';
import { voice } from '../../calls/session/voice';
import { haptic } from '../../core/native/haptic';
import { canScreenShare } from '../../core/native/screenShare';
import { useChosenDevice } from '../../devices/chosenDevices';
import { formatDuration } from '../../widgets/format/times';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import { IconButton } from '../../widgets/kit/IconButton';
import css from './CallPanel.module.css';

interface CallPanelProps {
  /** The output device's name, if it is known. */
  outputLabel: string | undefined;
  onChooseDevice: () => void;
  /**
   * Leaving goes through the caller, unlike the other call keys, which act on voice themselves.
   */
  onLeave: () => void;
}

/** The call's controls, at the bottom of the screen. */
export function CallPanel(props: CallPanelProps) {
  return (
    <footer className={css.panel}>
      <Sound />
      <Keys {...props} />
    </footer>
  );
}

/** The row stands below what it opens: so the button stays under the finger that pressed it. */
function Sound() {
  // This drives a class name and the fold button's look; the slider and the strength control are
  // not unmounted by folding.
  const [isUnfolded, setUnfolded] = useState(false);
  // These are preferences and not part of the call's state, so they are read without regard to
  // whether a call is connected.
  const noiseSuppression = useAudioPreference('noiseSuppression');
  const level = useAudioPreference('noiseSuppressionLevel');
  const volume = useAudioPreference('volume');
  const toggleNoiseSuppression = () => {
    haptic();
    // Just the changed field is passed, and it is computed from the value of the last render.
    audioPreferences.set({ noiseSuppression: !noiseSuppression });
  };

  // The strength control exists while suppression is on. At a level of 60 the chip reads '60%',
  // and with suppression off it reads 'ВЫКЛ', whatever the level is.
  return (
    <div className={classes(css.sound, isUnfolded && css.unfolded)}>
      {noiseSuppression && (
        <div className={css.strength}>
          <span>Сила шумодава: {level}%</span>
          <NoiseStrength label="Сила шумоподавления" />
        </div>
      )}
      <div className={css.row}>
        <button type="button" className={css.chip} aria-pressed={noiseSuppression} onClick={toggleNoiseSuppression}>
          <Icon of={AudioLines} size={16} />
          Шумоподавление: {noiseSuppression ? `${level}%` : 'ВЫКЛ'}
        </button>
        <IconButton
          icon={isUnfolded ? ChevronDown : ChevronUp}
          label="Громкость и сила шумоподавления"
          className={css.fold}
          aria-expanded={isUnfolded}
          onClick={() => setUnfolded(!isUnfolded)}
        />
        <VolumeSlider
          label="Громкость звонка"
          title="Громкость звонка"
          sign={<Icon of={Volume2} size={16} />}
          value={volume}
          onChange={(value) => audioPreferences.set({ volume: value })}
        />
      </div>
    </div>
  );
}

/**
 * No haptic is called here, unlike in Sound: CallKey takes hapticMs, and leaving passes 30 for it.
 */
function Keys({ outputLabel, onChooseDevice, onLeave }: CallPanelProps) {
  // Each value has a selector of its own, which avoids building a new object on every read.
  const muted = useVoice((state) => state.muted);
  const deafened = useVoice((state) => state.deafened);
  const cameraOn = useVoice((state) => state.cameraOn);
  const screenOn = useVoice((state) => state.screenOn);
  // Recording is offered once the call is joined; before that AbsentKey stands in its slot.
  const joined = useVoice((state) => state.joined);
  // The id picks the icon and the tone, while the name to show comes separately in outputLabel and
  // may be missing.
  const outputId = useChosenDevice('outputId');

  // A key that comes and goes during a call, such as the camera switch, is replaced by AbsentKey,
  // so the keys after it keep their position in the row. Screen sharing is left out entirely where
  // canScreenShare says no. For the output, 'speaker' without a known name gives the loudspeaker
  // icon, the caption 'Динамик' and the tone 'run'; 'wired' gives headphones and no tone.
  return (
    <div className={css.keys}>
      <CallKey
        icon={muted ? MicOff : Mic}
        label={muted ? 'Включить микрофон' : 'Выключить микрофон'}
        tone={muted ? 'off' : undefined}
        onClick={() => voice.toggleMute()}
      />
      <CallKey
        icon={cameraOn ? Video : VideoOff}
        label={cameraOn ? 'Выключить камеру' : 'Включить камеру'}
        tone={cameraOn ? 'run' : undefined}
        data-qel-mobile-voice-camera="true"
        onClick={() => voice.toggleCamera()}
      />
      {cameraOn ? (
        <CallKey
          icon={SwitchCamera}
          label="Переключить камеру"
          data-qel-voice-switch-cam="true"
          onClick={() => voice.switchCamera()}
        />
      ) : (
        <AbsentKey icon={SwitchCamera} />
      )}
      {joined ? <RecordKey /> : <AbsentKey icon={CircleDot} />}
      {canScreenShare() && (
        <CallKey
          icon={screenOn ? ScreenShareOff : ScreenShare}
          label={screenOn ? 'Остановить экран' : 'Демонстрация экрана'}
          tone={screenOn ? 'run' : undefined}
          data-qel-mobile-voice-screen="true"
          onClick={() => voice.toggleScreenShare()}
        />
      )}
      <CallKey
        icon={deafened ? HeadphoneOff : Headphones}
        label={deafened ? 'Включить звук' : 'Отключить звук'}
        tone={deafened ? 'off' : undefined}
        onClick={() => voice.toggleDeafen()}
      />
      <CallKey
        icon={['bluetooth', 'wired'].includes(outputId) ? Headphones : Volume2}
        label="Выбрать устройство звука"
        title={outputLabel ?? 'Устройство звука'}
        caption={outputLabel ?? 'Динамик'}
        tone={outputId === 'speaker' ? 'run' : undefined}
        data-qel-audio-route-btn="true"
        onClick={onChooseDevice}
      />
      <CallKey icon={PhoneOff} label="Завершить звонок" tone="leave" hapticMs={30} onClick={onLeave} />
    </div>
  );
}

/**
 * The recording's clock lives in a component of its own, so its ticking does not render the whole
 * row again.
 */
function RecordKey() {
  const recording = useVoice((state) => state.recording);
  // The seconds are worked out from the start time held in the call's state, so they do not begin
  // again at zero if this key is mounted anew.
  const seconds = useSecondsSince(useVoice((state) => state.recordingStartedAt));
  // While a finished recording is being saved the key is disabled, so the next one cannot be
  // started from here. The seconds show up in the caption during a recording alone.
  return (
    <CallKey
      icon={CircleDot}
      label={recording ? 'Остановить запись' : 'Запись звонка'}
      caption={recording ? `REC ${formatDuration(seconds)}` : 'Запись'}
      tone={recording ? 'record' : undefined}
      disabled={useVoice((state) => state.savingRecording)}
      data-qel-voice-record-btn="true"
      onClick={() => voice.toggleRecording()}
    />
  );
}
