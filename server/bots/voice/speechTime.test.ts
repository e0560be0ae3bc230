/*
 * Checks the earliest and latest end of a speech, both for clips whose length can be read and for
 * those where only the text counts.
 */
import { expect, it } from 'vitest';
import { SAMPLE_RATE, wavHeader } from '../../media/party/demoTrack';
import { speechTime } from './speechTime';

/**
 * At 50 and 90 ms a character, these 100 give 5000 and 9000 + 5000 = 14,000 ms without a usable
 * clip.
 */
const TEXT = 'я'.repeat(100);
const ID3 = Buffer.from('ID3\x04\x00\x00\x00\x00\x01\x02'.padEnd(10 + 130, '\xff'), 'latin1');

/** Silence after the header of each frame. */
function mp3(count: number, header: number, frameBytes: number): Buffer {
  const frame = Buffer.alloc(frameBytes);
  frame.writeUInt32BE(header);
  return Buffer.concat(Array.from({ length: count }, () => frame));
}

/**
 * The header claims the same size for any length, so the length has to follow from the bytes
 * present: 20 seconds give 20,000 - 500 and 20,000 + 5000.
 */
const wav = (seconds: number) => Buffer.concat([wavHeader(0xffffff), Buffer.alloc(2 * SAMPLE_RATE * seconds)]);

it.each([
  ['no clip', null, 5000, 14_000],
  ['a WAV that was sent while it was spoken', wav(20), 19_500, 25_000],
  ['an MP3 at 44.1 kHz', mp3(500, 0xfffb9000, 417), 12_561, 18_061],
  ['an MP3 at 24 kHz behind tags', Buffer.concat([ID3, mp3(1000, 0xfff384c4, 192)]), 23_500, 29_000],
  ['a short clip', wav(2), 1500, 14_000],
  ['a clip in another format', Buffer.from('OggS and so on'), 5000, 14_000],
  ['a clip that claims to last for hours', wav(20).fill(0, 28, 31).fill(1, 28, 29), 5000, 14_000],
])('a speech with %s', (_, bytes, earliest, latest) => {
  const { earliestEnd, latestEnd } = speechTime(TEXT, bytes && { bytes, type: 'audio/any' });
  expect([earliestEnd, latestEnd].map(Math.round)).toEqual([earliest, latest]);
});
