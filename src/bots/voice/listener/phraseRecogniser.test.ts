/*
 * Drives the recogniser with a fake speech platform and fake timers, so that restarts, pauses and
 * retries happen only when a test moves the clock. The tests cover which phrases are handed over,
 * when listening yields to the bot's voice, and which failures end it or are retried.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type FakeSpeech, installFakeSpeech } from '../testing/fakeSpeech';
import { PhraseRecogniser } from './phraseRecogniser';

let platform: FakeSpeech;
beforeEach(() => {
  vi.useFakeTimers();
  platform = installFakeSpeech();
});
afterEach(() => {
  platform.uninstall();
  vi.useRealTimers();
});

/**
 * Gives back the very `scene` that the callbacks read, so a test can set `isGuarded` while the
 * recogniser runs.
 */
function listen(isGuarded = false) {
  const scene = { isGuarded, phrases: [] as string[], errors: [] as string[] };
  const recogniser = PhraseRecogniser.start({
    isEchoGuarded: () => scene.isGuarded,
    onPhrase: (text) => scene.phrases.push(text),
    onError: (text) => scene.errors.push(text),
  });
  return Object.assign(scene, { recogniser });
}

it('hands over each final phrase once, and goes on after the platform has ended a run', () => {
  const { phrases } = listen();
  // An interim result, which must not reach `phrases`; the blank one below is dropped too, and '
  // привет ' arrives trimmed.
  platform.say('при', false);
  platform.say(' привет ');
  platform.say(' ');
  platform.say('как дела');
  platform.endRecognition();
  vi.advanceTimersByTime(250);
  platform.say('пока');
  expect(phrases).toEqual(['привет', 'как дела', 'пока']);
});

it('does not listen while the bot is heard', () => {
  const scene = listen(true);
  vi.advanceTimersByTime(1000);
  expect(platform.starts).toBe(0);
  scene.isGuarded = false;
  vi.advanceTimersByTime(200);
  expect(platform.isRecognising).toBe(true);

  scene.isGuarded = true;
  // Said before any timer runs, while recognition may still be under way: the phrase must be
  // dropped all the same.
  platform.say('я бот');
  vi.advanceTimersByTime(1000);
  expect(platform.isRecognising).toBe(false);
  scene.isGuarded = false;
  vi.advanceTimersByTime(200);
  platform.say('а я нет');
  expect(scene.phrases).toEqual(['а я нет']);
});

it.each(['not-allowed', 'service-not-allowed', 'language-not-supported'])('gives up after %s and says so', (error) => {
  platform.recognitionError = error;
  const scene = listen();
  // Lowering the guard normally starts recognition again, but after these errors even that must
  // not cause a second start.
  for (const isGuarded of [false, true, false]) {
    scene.isGuarded = isGuarded;
    vi.advanceTimersByTime(20_000);
  }
  expect(platform.starts).toBe(1);
  expect(scene.errors).toEqual([expect.stringContaining('боту текстом')]);
});

it('says so where the platform has no recogniser', () => {
  Object.assign(globalThis, { SpeechRecognition: undefined });
  expect(listen()).toMatchObject({ recogniser: null, errors: [expect.stringContaining('боту текстом')] });
});

it('says once that it keeps failing, retries ever more slowly, and quickly again once the network is back', () => {
  platform.recognitionError = 'network';
  const { errors } = listen();
  vi.advanceTimersByTime(300);
  expect(errors).toEqual([]);
  vi.advanceTimersByTime(60_000);
  expect(errors).toEqual([expect.stringContaining('боту текстом')]);
  // Retrying every 250 ms would make about 240 starts in this minute; growing pauses keep them
  // under 15.
  expect(platform.starts).toBeLessThan(15);
  platform.recognitionError = null;
  vi.advanceTimersByTime(8000);
  expect(platform.isRecognising).toBe(true);
  // One successful start has reset the pause, so an ordinary end is again followed by a restart
  // within 250 ms.
  platform.endRecognition();
  vi.advanceTimersByTime(250);
  expect(platform.isRecognising).toBe(true);
});

it.each([false, true])('stays stopped (a restart was pending: %s)', (isPending) => {
  const { recogniser } = listen();
  if (isPending) platform.endRecognition();
  recogniser?.stop();
  vi.advanceTimersByTime(1000);
  // A timer count of zero shows that `stop()` also cancels a restart already scheduled.
  expect([platform.starts, platform.isRecognising, vi.getTimerCount()]).toEqual([1, false, 0]);
});
