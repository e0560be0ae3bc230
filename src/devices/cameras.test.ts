/*
 * Checks which camera is picked when the platform can't tell where cameras look. Rows give the
 * wanted side, the devices, the current id and the expected id.
 */
import { expect, test } from 'vitest';
import { chooseCamera } from './cameras';

const camera = (deviceId: string, label: string) => ({ kind: 'videoinput' as const, deviceId, label });

// In the first row "3" beats the earlier "2" because its label matches; in the third no label
// does, so the first other camera is taken.
test.each([
  ['environment', [camera('1', 'Front Camera'), camera('2', 'Wide'), camera('3', 'Основная, задняя')], '1', '3'],
  ['user', [camera('1', 'Front Camera'), camera('2', 'Rear')], '2', '1'],
  ['environment', [camera('1', 'Webcam'), camera('2', 'Document')], '1', '2'],
  [
    'environment',
    [camera('1', 'Webcam'), camera('', ''), { ...camera('3', 'Rear mic'), kind: 'audioinput' }],
    '1',
    undefined,
  ],
] as const)('for the %s camera of %j the choice is right', (wanted, devices, current, chosen) => {
  expect(chooseCamera([...devices], wanted, current)).toBe(chosen);
});
