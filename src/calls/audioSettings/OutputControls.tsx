/*
 * Offers the slider for the output volume and the button that tries the output out. The slider
 * writes to the stored preferences and is redrawn from them, while the button only keeps whether
 * its chime is still sounding.
 */
import { Volume2 } from 'lucide-react';
import { useState } from 'react';
import { chosenDevices } from '../../devices/chosenDevices';
import { Slider } from '../../widgets/fields/Slider';
import { Button, type ButtonProps } from '../../widgets/kit/Button';
import { showNotice } from '../../widgets/notices/notices';
import { audioPreferences, useAudioPreference } from '../audioPreferences';
import { playTestTone } from './speakerTone';

const QUIETEST = 20;

/** The volume as the slider can show it. In a call on a phone one may go lower, for that call. */
export function useOutputVolume(): number {
  const chosen = useAudioPreference('volume');
  // A stored 20 shows as 20, a stored 10 as 100. Only what is shown differs: the 10 stays stored
  // until the slider is moved.
  return chosen >= QUIETEST ? chosen : 100;
}

export function OutputVolumeSlider() {
  const volume = useOutputVolume();
  return (
    <Slider
      label="Громкость вывода"
      valueText={`${volume}%`}
      min={QUIETEST}
      max={200}
      step={5}
      value={volume}
      onChange={(next) => audioPreferences.set({ volume: next })}
    />
  );
}

/** Plays a chime on the chosen output. */
export function TestToneButton(attributes: Pick<ButtonProps, 'size'>) {
  const [isSounding, setSounding] = useState(false);

  const playTone = async () => {
    setSounding(true);
    try {
      await playTestTone(chosenDevices.getState().outputId);
    } catch {
      showNotice('Не удалось воспроизвести тестовый сигнал', 'error');
    }
    // Reached after a failure too, as the `catch` above ends in a notice; otherwise the button
    // would stay disabled.
    setSounding(false);
  };

  return (
    <Button {...attributes} icon={Volume2} disabled={isSounding} onClick={() => void playTone()}>
      {isSounding ? 'Звучит сигнал...' : 'Проверить вывод звука'}
    </Button>
  );
}
