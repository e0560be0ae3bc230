/*
 * Tries both sides of the 0.55 limit, #ccc at about 0.60 and #bbbbbb at 0.50, and malformed
 * colours.
 */
import { expect, it } from 'vitest';
import { isLightHexColor } from './lightHexColor';

it.each([
  ['#fff', true],
  ['ffffff', true],
  ['#ccc', true],
  ['#00FF00', true],
  ['#bbbbbb', false],
  ['#ff0000', false],
  [' #808080 ', false],
  ['##ffffff', false],
  ['#fffff', false],
  ['#fffffg', false],
])('%s: dark icons %s', (color, light) => expect(isLightHexColor(color)).toBe(light));
