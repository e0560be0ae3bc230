import { createTestVoice, PHRASE_SECONDS } from '../../../calls/noise/testing/testVoice';

const RATE = 48_000;
const DRAWL_SECONDS = 0.6;
export const TEST_PHRASE_SECONDS = DRAWL_SECONDS + PHRASE_SECONDS;

/** A phrase at 48 kHz that begins with a drawn-out vowel: its short syllables alone interrupt the bot only by luck. */
export function createTestPhrase(): Float32Array<ArrayBuffer> {
  const words = createTestVoice(PHRASE_SECONDS, RATE);
  const vowel = words.subarray(0.1 * RATE, 0.15 * RATE);
  const phrase = new Float32Array(DRAWL_SECONDS * RATE + words.length);
  for (let at = 0; at < DRAWL_SECONDS * RATE; at += vowel.length) phrase.set(vowel, at);
  phrase.set(words, DRAWL_SECONDS * RATE);
  return phrase;
}
