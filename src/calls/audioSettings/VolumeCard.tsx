import { Volume2 } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../widgets/kit/Button';
import { Card } from '../../widgets/kit/Card';
import { Slider } from '../../widgets/kit/Slider';
import { showNotice } from '../../widgets/notices/notices';
import { audioPreferences, useAudioPreference } from '../preferences';
import { playTestTone } from './speakerTone';

const QUIETEST = 20;

export function VolumeCard() {
  const chosen = useAudioPreference('volume');
  // In a call one may go lower, for that call.
  const volume = chosen >= QUIETEST ? chosen : 100;
  const [isSounding, setSounding] = useState(false);

  const playTone = async () => {
    setSounding(true);
    try {
      await playTestTone(audioPreferences.getState().outputId);
    } catch {
      showNotice('Не удалось воспроизвести тестовый сигнал', 'error');
    }
    setSounding(false);
  };

  return (
    <Card>
      <h3>Громкость: {volume}%</h3>
      <Slider
        label="Громкость вывода"
        valueText={`${volume}%`}
        min={QUIETEST}
        max={200}
        step={5}
        value={volume}
        onChange={(next) => audioPreferences.set({ volume: next })}
      />
      <Button
        icon={Volume2}
        disabled={isSounding}
        data-qel-standalone-sound-test="true"
        onClick={() => void playTone()}
      >
        {isSounding ? 'Звучит сигнал...' : 'Проверить вывод звука'}
      </Button>
    </Card>
  );
}
