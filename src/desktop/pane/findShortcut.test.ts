/*
 * Runs isFindShortcut over a table of keystrokes, one test per row, named by the row's first
 * column.
 */
import { expect, it } from 'vitest';
import { isFindShortcut } from './findShortcut';

// The Dvorak rows pin the precedence: a Latin letter in key decides alone, and code is not
// consulted.
it.each([
  ['Cmd+Shift+F', { key: 'F', code: 'KeyF', metaKey: true }, true],
  ['Ctrl+F in Russian', { key: 'а', code: 'KeyF', ctrlKey: true }, true],
  ['Ctrl+F in Dvorak', { key: 'f', code: 'KeyY', ctrlKey: true }, true],
  ['Ctrl+U in Dvorak', { key: 'u', code: 'KeyF', ctrlKey: true }, false],
  ['AltGr+F in Czech', { key: '[', code: 'KeyF', ctrlKey: true, altKey: true }, false],
  ['F alone', { key: 'f', code: 'KeyF' }, false],
])('%s', (_, keys, expected) => {
  // The row is spread last, so the modifiers it names override the false defaults.
  expect(isFindShortcut({ ctrlKey: false, metaKey: false, altKey: false, ...keys })).toBe(expected);
});
