/*
 * Switches noise suppression on and off and shows how strong it is. Heading and switch read the
 * stored preferences, so they also follow changes made elsewhere. Switching off hides the strength
 * control but leaves the stored level as it was.
 */
import { Switch } from '../../widgets/fields/Switch';
import { Card } from '../../widgets/kit/Card';
import { audioPreferences, useAudioPreference } from '../audioPreferences';
import { NoiseStrength } from '../screens/NoiseStrength';
import css from './AudioSettings.module.css';

export function NoiseCard() {
  const isOn = useAudioPreference('noiseSuppression');
  const level = useAudioPreference('noiseSuppressionLevel');
  return (
    <Card>
      <div className={css.line}>
        <h3>Шумоподавление RNNoise {isOn ? `(${level}%)` : '(выкл)'}</h3>
        <Switch
          bare
          label="Шумоподавление в настройках звука"
          checked={isOn}
          onChange={(noiseSuppression) => audioPreferences.set({ noiseSuppression })}
        />
      </div>
      {isOn && <NoiseStrength label="Сила шумоподавления" showsPercent />}
    </Card>
  );
}
