/*
 * Draws the lists of microphones and outputs and binds them to the choice kept for this device.
 * The chosen ids come from the store and go back to it, the microphone directly and the output
 * through `chooseOutput`, so neither field holds a copy. A field shows whatever id it is given,
 * even when that device is not in its list.
 */
import { type LucideIcon, Mic, Volume2 } from 'lucide-react';
import { useId } from 'react';
import type { AudioDeviceOption } from '../../devices/audioDevices';
import { chooseOutput } from '../../devices/audioOutput';
import { chosenDevices, useChosenDevice } from '../../devices/chosenDevices';
import { useAudioDevices } from '../../devices/useAudioDevices';
import { FieldLabel } from '../../widgets/fields/FieldLabel';
import { Select } from '../../widgets/fields/Select';
import css from './AudioSettings.module.css';

/** Into which microphone a person speaks, and where they hear. */
export function DeviceFields({ isTesting }: { isTesting: boolean }) {
  const { inputs, outputs } = useAudioDevices('settings', isTesting);
  const inputId = useChosenDevice('inputId');
  const outputId = useChosenDevice('outputId');

  return (
    <div className={css.fields}>
      <DeviceField
        label="Микрофон"
        icon={Mic}
        options={inputs}
        value={inputId}
        onChange={(id) => chosenDevices.set({ inputId: id })}
      />
      <DeviceField label="Вывод звука" icon={Volume2} options={outputs} value={outputId} onChange={chooseOutput} />
    </div>
  );
}

interface DeviceFieldProps {
  label: string;
  icon: LucideIcon;
  options: AudioDeviceOption[];
  value: string;
  onChange: (id: string) => void;
}

export function DeviceField({ label, icon, options, value, onChange }: DeviceFieldProps) {
  // Ties the label to its list. It is made for each field, as two of them stand on one page.
  const fieldId = useId();
  // What is unplugged stays chosen for the day it returns. Shown as the default one, it could not be changed to that.
  const isListed = options.some(({ id }) => id === value);
  // With the options `default` and `a` and the value `b`, an extra, disabled option carries `b`.
  // Picking `default` is then a real change and calls `onChange`. Once `b` is listed again, the
  // extra option goes.
  return (
    <div>
      <FieldLabel htmlFor={fieldId}>{label}</FieldLabel>
      <Select
        icon={icon}
        className={css.device}
        id={fieldId}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      >
        {!isListed && (
          <option value={value} disabled>
            Выбранное ранее устройство
          </option>
        )}
        {options.map(({ id, label: name }) => (
          <option key={id} value={id}>
            {name}
          </option>
        ))}
      </Select>
    </div>
  );
}
