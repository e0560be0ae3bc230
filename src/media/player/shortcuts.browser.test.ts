/*
 * Sends real key events from several kinds of element through `shortcutFor` and compares the
 * engine calls that result.
 */
import { expect, test } from 'vitest';
import type { MediaPlayerEngine } from '../engine/MediaPlayerEngine';
import { shortcutFor } from './shortcuts';

// Each row holds the focused markup, the key event and the calls expected, where an empty list
// means the key is left alone or is a repeat.
test.each<[string, KeyboardEventInit, string[]]>([
  ['<button>', { key: ' ' }, ['togglePlay']],
  ['<button>', { key: ' ', repeat: true }, []],
  ['<button>', { key: 'ArrowLeft' }, ['skip -5']],
  ['<button>', { key: 'ArrowLeft', altKey: true }, []],
  ['<button>', { key: 'M', code: 'KeyM' }, ['toggleMute']],
  ['<button>', { key: 'ь', code: 'KeyM' }, ['toggleMute']],
  ['<input>', { key: ' ' }, []],
  ['<select>', { key: 'ArrowRight' }, []],
  ['<input type=range>', { key: 'ArrowRight' }, []],
  ['<input type=range>', { key: ' ' }, ['togglePlay']],
])('in %s, %o does %o', (markup, init, expected) => {
  const done: string[] = [];
  // Holds just the methods that the shortcuts call, each logging itself.
  const engine: Partial<MediaPlayerEngine> = {
    togglePlay: () => done.push('togglePlay'),
    toggleMute: () => done.push('toggleMute'),
    skip: (offset) => done.push(`skip ${offset}`),
  };
  const screen = Object.assign(document.createElement('div'), { innerHTML: markup });
  screen.addEventListener('keydown', (event) => shortcutFor(event)?.(engine as MediaPlayerEngine));
  // Bubbling matters: the listener sits on the parent, while `target` stays the element under
  // test.
  screen.firstChild?.dispatchEvent(new KeyboardEvent('keydown', { ...init, bubbles: true }));
  expect(done).toEqual(expected);
});
