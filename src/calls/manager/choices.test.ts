/*
 * Checks how the saved call choices are read back and what happens when storage fails. Before each
 * test a fresh in-memory object stands in for localStorage, and reads go through the real getters,
 * so defaults, rounding and clamping are tested together.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  getDefaultCallCamera,
  getSavedNoiseSuppressionLevel,
  getSavedVoiceQuality,
  setDefaultCallCamera,
} from './choices';

let stored: Record<string, string>;
beforeEach(() => {
  stored = {};
  vi.stubGlobal('localStorage', {
    getItem: (name: string) => stored[name] ?? null,
    setItem: (name: string, text: string) => {
      stored[name] = text;
    },
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
});

const all = () => [getSavedVoiceQuality(), getSavedNoiseSuppressionLevel(), getDefaultCallCamera()];

describe('choices for calls', () => {
  // Levels are rounded and clamped: 42.6 gives 43, 150 gives 100 and -3 gives 0. An unreadable
  // "loud" under the newer key gives 75 even though the older key holds 30, since the older one
  // counts only when the newer is absent.
  it.each<[Record<string, string>, unknown[]]>([
    [{}, ['studio', 75, 'user']],
    [{ qel_voice_quality: 'saver', qel_ns_level: '42.6' }, ['saver', 43, 'user']],
    [{ qel_voice_quality: 'Studio', qel_ns_level: '150', qel_call_default_camera: 'front' }, ['studio', 100, 'user']],
    [{ qel_voice_quality: 'toString', qel_ns_level: '-3' }, ['studio', 0, 'user']],
    [{ qel_ns_level: 'loud', qel_m_ns_level: '30' }, ['studio', 75, 'user']],
    [{ qel_m_ns_level: '30' }, ['studio', 30, 'user']],
  ])('reads %j', (texts, expected) => {
    // The stub looks up this variable on each call, so replacing the object is enough.
    stored = texts;
    expect(all()).toEqual(expected);
  });

  it('does without a storage that refuses', () => {
    setDefaultCallCamera('environment');
    expect(getDefaultCallCamera()).toBe('environment');
    vi.stubGlobal('localStorage', undefined);
    setDefaultCallCamera('environment');
    expect(all()).toEqual(['studio', 75, 'user']);
  });
});
