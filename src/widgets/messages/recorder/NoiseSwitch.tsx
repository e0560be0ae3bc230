/*
 * Keeps the switch, the stored choice and the caller in step: a change sets the state, is saved,
 * then goes out through `onChange`.
 */
import { useState } from 'react';
import { Switch } from '../../fields/Switch';
import { noteNoiseSuppression } from './noteMicrophone';

export function NoiseSwitch({ onChange }: { onChange: (on: boolean) => void }) {
  const [isOn, setOn] = useState(noteNoiseSuppression.load);
  const change = (on: boolean) => {
    setOn(on);
    noteNoiseSuppression.save(on);
    onChange(on);
  };
  return <Switch label="Шумодав RNNoise (48 кГц)" hint={isOn ? 'ВКЛ' : 'ВЫКЛ'} checked={isOn} onChange={change} />;
}
