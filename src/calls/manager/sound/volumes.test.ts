/*
 * Checks how the percentages of the call and of a person combine into a volume and a gain, and
 * that deafening overrides both.
 */
import { expect, it } from 'vitest';
import { type Loudness, Volumes } from './volumes';

const boris = { socketId: 's', userId: 'boris' };

// The percentages multiply: 200 and 200 give 2 × 2 = 4, while 300 and 200 give 6, which is cut to
// 4. A factor of 1.0005 still needs no amplifier.
it.each<[number, Record<string, number>, Partial<Loudness>]>([
  [100, {}, { volume: 1, gain: 1 }],
  [50, {}, { volume: 0.5, gain: 1 }],
  [100.05, {}, { volume: 1, gain: 1 }],
  [150, {}, { volume: 1, gain: 1.5 }],
  [200, { boris: 200 }, { volume: 1, gain: 4 }],
  [300, { boris: 200 }, { volume: 1, gain: 4 }],
  [200, { boris: 0 }, { volume: 0, gain: 1 }],
  [100, { boris: 150, s: 50 }, { volume: 0.5 }],
  [100, { vera: 0 }, { volume: 1 }],
])('with the call at %d and people at %j', (master, people, expected) => {
  const volumes = new Volumes();
  volumes.master = master;
  for (const [key, percent] of Object.entries(people)) volumes.setPerson(key, percent);
  expect(volumes.loudnessOf(boris)).toMatchObject({ isMuted: false, ...expected });

  volumes.isDeafened = true;
  expect(volumes.loudnessOf(boris)).toEqual({ isMuted: true, volume: 0, gain: 1 });
});
