/*
 * Checks how audio preferences are read from stored text, written back and announced to
 * subscribers. The storage has separate names for two layouts, and a change must reach both.
 * Unusable text must never break the reading, nor a failing storage the choice.
 */
import { describe, expect, it, vi } from 'vitest';
import { createMemoryStorage } from '../core/native/testing/memoryStorage';
import { createAudioPreferences } from './audioPreferences';

const anna = '0b8f6a52-1f0e-4c1e-9a52-d0f3a4b1c111';
/**
 * What an empty storage gives. The cases below state only their differences from it.
 */
const usual = {
  noiseSuppression: true,
  noiseSuppressionLevel: 75,
  volume: 100,
  peerVolumes: {},
  quality: 'studio',
};

describe('audio preferences', () => {
  // With both names present, `qel_noise_suppression` beats `qel_m_ns`. Numbers are rounded and
  // capped: 42.6 becomes 43, a volume of 350 becomes 200. "toString" is a property that plain
  // objects inherit, so a careless lookup would accept it as a quality.
  it.each<[Record<string, string>, Partial<typeof usual>]>([
    [{}, {}],
    [{ qel_noise_suppression: 'false', qel_m_ns: '1' }, { noiseSuppression: false }],
    [
      { qel_m_ns: '0', qel_m_ns_level: '30' },
      { noiseSuppression: false, noiseSuppressionLevel: 30 },
    ],
    [{ qel_output_volume: '350' }, { volume: 200 }],
    [{ qel_m_volume: '0' }, { volume: 100 }],
    [{ qel_m_volume: 'loud', qel_voice_quality: 'best' }, {}],
    [
      { qel_m_peer_vols: `{"${anna}":150,"socket":20,"bad-1":"loud","bad-2":900}` },
      { peerVolumes: { [anna]: 150, 'bad-2': 200 } },
    ],
    [{ qel_m_peer_vols: 'null' }, {}],
    [
      { qel_voice_quality: 'saver', qel_ns_level: '42.6' },
      { quality: 'saver', noiseSuppressionLevel: 43 },
    ],
    [{ qel_voice_quality: 'toString', qel_ns_level: '150' }, { noiseSuppressionLevel: 100 }],
  ])('reads %j', (texts, expected) => {
    expect(createAudioPreferences(createMemoryStorage(texts)).getState()).toEqual({ ...usual, ...expected });
  });

  it('keeps what is chosen for both layouts, and tells who follows', () => {
    const storage = createMemoryStorage();
    const preferences = createAudioPreferences(storage);
    const follow = vi.fn();
    preferences.subscribe(follow);
    // Two settings in one call must cause a single notification, carrying the new state and the
    // former one.
    preferences.set({ noiseSuppression: false, volume: 40 });

    expect(follow).toHaveBeenCalledOnce();
    expect(follow.mock.lastCall).toEqual([{ ...usual, noiseSuppression: false, volume: 40 }, usual]);
    // The exact list also shows that untouched settings, such as the quality, are not written.
    expect(storage.names().map((name) => [name, storage.getItem(name)])).toEqual([
      ['qel_noise_suppression', 'false'],
      ['qel_m_ns', '0'],
      ['qel_output_volume', '40'],
      ['qel_m_volume', '40'],
    ]);
  });

  it('does without a storage that refuses', () => {
    const refuse = () => {
      throw new Error('QuotaExceededError');
    };
    // The choice must hold in memory even though writing it throws.
    const preferences = createAudioPreferences({ ...createMemoryStorage(), setItem: refuse });
    preferences.set({ quality: 'saver' });
    expect(preferences.getState().quality).toBe('saver');
  });
});
