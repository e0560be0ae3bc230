/*
 * Lets a person tune the sound of the running call: quality, noise suppression, a microphone test,
 * and the output and input device. Nothing chosen here is kept in local state. Each control writes
 * to the audio preferences, the device choice or the voice session, and the sheet redraws from the
 * hooks that read them back. The device lists come from the caller, so the sheet only picks from
 * what it is given.
 */
import { audioPreferences, useAudioPreference } from '../../calls/audioPreferences';
import type { VoiceQuality } from '../../calls/manager/voiceQuality';
import { NoiseStrength } from '../../calls/screens/NoiseStrength';
import { useVoice } from '../../calls/session/useVoice';
import { voice } from '../../calls/session/voice';
import { haptic } from '../../core/native/haptic';
import type { AudioDeviceOption, AudioDevices } from '../../devices/audioDevices';
import { chooseOutput } from '../../devices/audioOutput';
import { useChosenDevice } from '../../devices/chosenDevices';
import { Segments } from '../../widgets/fields/Segments';
import { Switch } from '../../widgets/fields/Switch';
import { Tick } from '../../widgets/fields/Tick';
import { Button } from '../../widgets/kit/Button';
import { Card } from '../../widgets/kit/Card';
import { ListHead } from '../../widgets/kit/ListHead';
import { Sheet } from '../../widgets/panels/Sheet';
import css from './DevicesSheet.module.css';

const QUALITIES: { value: VoiceQuality; label: string }[] = [
  { value: 'studio', label: 'Студия 96k' },
  { value: 'balanced', label: 'Стандарт 64k' },
  { value: 'saver', label: 'Экономия 36k' },
];

/** Quality, noise suppression and devices of the running call. */
export function DevicesSheet({ devices, onClose }: { devices: AudioDevices; onClose: () => void }) {
  const quality = useAudioPreference('quality');
  const noiseSuppression = useAudioPreference('noiseSuppression');
  // Read even while suppression is off, because hooks must run in the same order on every render.
  // At level 60 the switch reads "(60%)" when on and "(выкл)" when off.
  const level = useAudioPreference('noiseSuppressionLevel');
  const inputId = useChosenDevice('inputId');
  // While the input is substituted, the list ticks the 'default' row instead of the chosen device.
  // With inputId 'usb' and a substitution, 'default' is ticked, yet inputId itself stays 'usb', so
  // the tick returns to it once the flag clears.
  const isInputSubstituted = useVoice((state) => state.isInputSubstituted);
  const outputId = useChosenDevice('outputId');

  return (
    <Sheet open onClose={onClose} title="Устройства звука">
      <Card>
        <h3>Качество звука (Opus 48 кГц)</h3>
        <Segments
          label="Качество звука"
          className={css.qualities}
          segments={QUALITIES}
          value={quality}
          onChange={(chosen) => {
            haptic();
            audioPreferences.set({ quality: chosen });
          }}
        />
      </Card>
      <Card>
        <Switch
          label={`Шумоподавление ${noiseSuppression ? `(${level}%)` : '(выкл)'}`}
          checked={noiseSuppression}
          onChange={(on) => {
            haptic();
            audioPreferences.set({ noiseSuppression: on });
          }}
        />
        {noiseSuppression && <NoiseStrength showsPercent label="Сила шумоподавления в настройках" />}
      </Card>
      <MicrophoneTest />
      <Choice
        title="Устройство вывода (динамик / наушники)"
        options={devices.outputs}
        chosen={outputId}
        onChoose={chooseOutput}
      />
      <Choice
        title="Устройство ввода (микрофон)"
        options={devices.inputs}
        chosen={isInputSubstituted ? 'default' : inputId}
        onChoose={(id) => voice.chooseInput(id)}
      />
    </Sheet>
  );
}

function MicrophoneTest() {
  const loopback = useVoice((state) => state.loopback);
  // Only asks the session to switch. The button's text and its pressed state follow loopback from
  // the voice state, so they change when that state does, not at the press.
  const toggle = () => {
    haptic();
    voice.toggleLoopback();
  };
  return (
    <Card>
      <h3>Проверка микрофона</h3>
      <p>{loopback ? 'Вы слышите свой голос через выбранный динамик' : 'Услышать себя с текущим шумоподавлением'}</p>
      <Button aria-pressed={loopback} data-qel-mobile-call-mic-test="true" onClick={toggle}>
        {loopback ? 'Тест: ВКЛ' : 'Тест микрофона'}
      </Button>
    </Card>
  );
}

interface ChoiceProps {
  title: string;
  options: AudioDeviceOption[];
  /**
   * Compared with the option ids. An id that is not among the options leaves every row without a
   * tick.
   */
  chosen: string;
  onChoose: (id: string) => void;
}

/**
 * A controlled list: a press reports the id, and the tick moves once the parent passes a new
 * chosen value. Pressing the row that is already ticked reports it again. With no options just the
 * heading remains.
 */
function Choice({ title, options, chosen, onChoose }: ChoiceProps) {
  return (
    <div role="radiogroup" aria-label={title}>
      <ListHead>{title}</ListHead>
      {options.map(({ id, label }) => (
        // biome-ignore lint/a11y/useSemanticElements: a row with a tick, not the platform's round mark
        <button
          key={id}
          type="button"
          role="radio"
          aria-checked={id === chosen}
          className={css.device}
          onClick={() => {
            haptic();
            onChoose(id);
          }}
        >
          <span>{label}</span>
          <Tick checked={id === chosen} />
        </button>
      ))}
    </div>
  );
}
