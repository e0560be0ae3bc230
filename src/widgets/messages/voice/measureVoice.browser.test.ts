/*
 * Runs the measurement in a browser, on a fresh recording and on files built from hex, where the
 * expected answer is a duration or null.
 */
import { expect, test } from 'vitest';
import { recordVoice } from '../../testing/recordVoice';
import { measureVoice } from './measureVoice';

const HEADER = '1a45dfa380 18538067ff 1654ae6b86 ae84 d78101 838102 1f43b675ff';
/** 0.12 s of silence in two bytes. */
const SILENCE = 'a386 81000080 fb06';

const read = async (file: Blob) => new Uint8Array(await file.arrayBuffer());
const hex = (text: string) =>
  Uint8Array.from(text.replaceAll(' ', '').match(/../g) ?? [], (byte) => Number.parseInt(byte, 16));

/** A file that claims nothing about its length. */
const silence = (seconds: number) => hex(HEADER + SILENCE.repeat(seconds / 0.12));

test('a recorded note tells its length and its loud half', async () => {
  const { bars = [], duration = 0 } = (await measureVoice(await read(await recordVoice([0.5, 0.05])))) ?? {};
  // A busy machine records a little more of either half.
  expect(duration).toBeGreaterThan(0.9);
  // The slices leave out the first two bars and the last one, so the edges of the recording don't
  // decide.
  expect(Math.min(...bars.slice(2, 5))).toBeGreaterThan(90);
  expect(Math.max(...bars.slice(-4, -1))).toBeLessThan(60);
});

// A minute is 60 / 0.12 = 500 packets. The hour, about 30,000, is given up at a flush soon after
// five minutes of sound.
test.each([
  ['a minute of silence', silence(60), 60],
  ['a small file that lasts for an hour', silence(3600), undefined],
  ['millions of empty elements before the sound', hex(HEADER + 'ec80'.repeat(50_000) + SILENCE), undefined],
  ['another format', hex('52494646'), undefined],
])('%s', async (_, file, seconds) => {
  const waveform = await measureVoice(file);
  // A missing number in the table means that null is expected.
  expect(waveform && Math.round(waveform.duration)).toBe(seconds ?? null);
});
