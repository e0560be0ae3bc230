/*
 * Lets the person choose the sound devices, the quality, the noise suppression and the output
 * volume, and test the microphone and the output. The choices are kept in shared stores and not in
 * component state: a change is written there and comes back through the hooks, so other controls
 * for the same value follow it. The microphone test and the problem text come from the parent,
 * because other parts of the call view show them too.
 */
import { Mic, Volume2 } from 'lucide-react';
import { audioPreferences, useAudioPreference } from '../../calls/audioPreferences';
import { DeviceField } from '../../calls/audioSettings/DeviceFields';
import { OutputVolumeSlider, TestToneButton, useOutputVolume } from '../../calls/audioSettings/OutputControls';
import type { VoiceQuality } from '../../calls/manager/voiceQuality';
import type { ShownMicrophoneTest } from '../../calls/microphoneTest/useMicrophoneTest';
import { NoiseStrength } from '../../calls/screens/NoiseStrength';
import { useVoice } from '../../calls/session/useVoice';
import { voice } from '../../calls/session/voice';
import type { AudioDevices } from '../../devices/audioDevices';
import { chooseOutput } from '../../devices/audioOutput';
import { useChosenDevice } from '../../devices/chosenDevices';
import { type Segment, Segments } from '../../widgets/fields/Segments';
import { Switch } from '../../widgets/fields/Switch';
import { Button } from '../../widgets/kit/Button';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import css from './DevicesPanel.module.css';

/**
 * The segments appear in this order, from the highest bitrate to the lowest. The rates in `extra`
 * are only text for the person; `value` is what gets stored, so editing a rate here doesn't change
 * the sound.
 */
const QUALITIES: Segment<VoiceQuality>[] = [
  { value: 'studio', label: 'Студия', extra: <small>96 кбит/с</small> },
  { value: 'balanced', label: 'Стандарт', extra: <small>64 кбит/с</small> },
  { value: 'saver', label: 'Экономия', extra: <small>36 кбит/с</small> },
];

interface DevicesPanelProps {
  devices: AudioDevices;
  micTest: ShownMicrophoneTest;
  /**
   * Null hides the line. The parent has already chosen between the test's problem and the call's.
   */
  problem: string | null;
}

/** Devices, quality and tests, beside the call. The choices hold for later calls too. */
export function DevicesPanel({ devices, micTest, problem }: DevicesPanelProps) {
  const inputId = useChosenDevice('inputId');
  const outputId = useChosenDevice('outputId');
  const quality = useAudioPreference('quality');
  // Needed for the text only: the slider is given no value and finds the volume without this
  // component.
  const volume = useOutputVolume();
  // True while the call uses another microphone than the chosen one. The field then shows
  // 'default', but `inputId` is left as it is, so the person's choice shows again when the flag
  // goes back to false.
  const isInputSubstituted = useVoice((state) => state.isInputSubstituted);

  // The microphone is changed through `voice`, as a call may be using it. The output needs no such
  // step here, and its field calls `chooseOutput` directly.
  const chooseInput = (id: string) => {
    // The test's problem is shown in preference to the call's. Left in place, an error about the
    // old microphone would hide what the call reports about the new one.
    micTest.clearProblem();
    voice.chooseInput(id);
  };

  return (
    <section className={css.panel} aria-label="Устройства звука">
      {problem && (
        // Screen readers hear it once, from the line above the participants.
        <div aria-hidden="true">
          <ErrorLine>{problem}</ErrorLine>
        </div>
      )}
      <DeviceField
        label="Устройство записи (Микрофон):"
        icon={Mic}
        options={devices.inputs}
        value={isInputSubstituted ? 'default' : inputId}
        onChange={chooseInput}
      />
      <DeviceField
        label="Устройство вывода (Наушники / Динамики):"
        icon={Volume2}
        options={devices.outputs}
        value={outputId}
        onChange={chooseOutput}
      />
      <div className={css.group}>
        <p>Качество звука (Opus 48 кГц):</p>
        <Segments
          label="Качество звука"
          className={css.qualities}
          segments={QUALITIES}
          value={quality}
          onChange={(chosen) => audioPreferences.set({ quality: chosen })}
        />
      </div>
      <NoiseSuppression />
      <div className={css.group}>
        <p>Громкость вывода: {volume}%</p>
        <OutputVolumeSlider />
      </div>
      <div className={css.tests}>
        <Button
          size="small"
          look={micTest.isOn ? 'invite' : 'raised'}
          icon={Mic}
          title="Услышать собственный микрофон через выбранное устройство вывода"
          aria-pressed={micTest.isOn}
          data-qel-voice-mic-test="true"
          onClick={micTest.onToggle}
        >
          {micTest.isOn ? 'Тест микрофона: ВКЛ' : 'Прослушать себя'}
        </Button>
        <TestToneButton size="small" />
      </div>
    </section>
  );
}

/**
 * This switch can be on screen together with the one in the bar below the call. Its label is
 * therefore longer, so that a screen reader can tell the two apart. Both change the same
 * preference.
 */
function NoiseSuppression() {
  const isOn = useAudioPreference('noiseSuppression');
  const level = useAudioPreference('noiseSuppressionLevel');
  return (
    <div className={css.group}>
      <div className={css.switchRow}>
        <p>Шумоподавление {isOn ? `(${level}%)` : '(выкл)'}</p>
        <Switch
          bare
          label="Шумоподавление (настройки устройств)"
          checked={isOn}
          onChange={(noiseSuppression) => audioPreferences.set({ noiseSuppression })}
        />
      </div>
      {isOn && <NoiseStrength label="Сила шумоподавления в настройках устройств" showsPercent sliderFirst />}
    </div>
  );
}
