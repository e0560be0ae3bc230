/*
 * Runs the shared clock of `play` in real frames, with fake animations that do nothing but take up
 * a set time. The tests watch how often each one is drawn and whether it gets stopped. The clock
 * and its set of animations outlive a test, so each test pauses what it played; otherwise the
 * leftovers would slow down the next one.
 */
import { expect, test } from 'vitest';
import { type PlayedAnimation, play } from './playing';

/**
 * Blocks the thread on purpose. A timer would let the frame end at once, and the clock would
 * measure almost nothing.
 */
function work(milliseconds: number) {
  const end = performance.now() + milliseconds;
  while (performance.now() < end);
}

/** It takes several slow frames in a row until an animation is stopped, and a busy machine's don't count. */
const patiently = <Value>(look: () => Value) => expect.poll(look, { timeout: 60_000 });

/** An animation each of whose changes takes so long. */
function animationOf(milliseconds: number) {
  // `frames` counts draws but not `repeatChange`, so the measuring of a suspect doesn't look like
  // playing.
  const animation = {
    isStopped: false,
    frames: 0,
    draw: () => {
      animation.frames += 1;
      work(milliseconds);
    },
    repeatChange: () => work(milliseconds),
  } satisfies PlayedAnimation & { frames: number };
  return animation;
}

test('what makes the page slow is stopped at its frame, and the others play on', async () => {
  const [light, heavy] = [animationOf(0), animationOf(200)];
  // The heavy one joins first, so the light one isn't spared merely for being timed earlier.
  const pauses = [heavy, light].map(play);
  await patiently(() => heavy.isStopped).toBe(true);
  const { frames } = heavy;
  const before = light.frames;
  await patiently(() => light.frames).toBeGreaterThan(before + 5);
  expect([heavy.frames, light.isStopped]).toEqual([frames, false]);

  // `play` doesn't take a stopped animation back in, but still returns a function that can be
  // called without effect.
  const playAgain = play(heavy);
  await patiently(() => light.frames).toBeGreaterThan(before + 10);
  expect(heavy.frames).toBe(frames);
  for (const pause of [...pauses, playAgain]) pause();
});

test('several that are slow only together are stopped down to what the page can bear', async () => {
  const animations = Array.from({ length: 6 }, () => animationOf(30));
  const pauses = animations.map(play);
  const stopped = () => animations.filter(({ isStopped }) => isStopped).length;
  // Six take 180 ms a frame. With three left it is 90 ms, below the 100 that count as slow, so at
  // least three have to go.
  await patiently(stopped).toBeGreaterThan(2);
  // One alone needs 30 of the bearable 50 ms, so it may stay.
  expect(stopped()).toBeLessThan(6);
  for (const pause of pauses) pause();
});

test('an animation does not pay for a page that is busy with something else', async () => {
  const light = animationOf(0);
  let isBusy = true;
  // This work lies outside `draw`. If it makes even a frame without any change take over 50 ms,
  // the clock blames nobody in that round.
  const keepBusy = () => {
    work(120);
    if (isBusy) requestAnimationFrame(keepBusy);
  };
  keepBusy();
  const pause = play(light);
  await patiently(() => light.frames).toBeGreaterThan(3);
  // Ends the loop, which would otherwise run on into the next test.
  isBusy = false;
  expect(light.isStopped).toBe(false);
  pause();
});

test('a slow animation rests as long as somebody types', async () => {
  const heavy = animationOf(150);
  let letters = 0;
  // A letter every 50 ms keeps the 500 ms of rest from running out.
  const typing = setInterval(() => {
    letters += 1;
    document.body.dispatchEvent(new InputEvent('input', { bubbles: true }));
  }, 50);
  const pause = play(heavy);
  // The first frames may be drawn before any letter arrives, so counting starts once typing is
  // under way.
  await patiently(() => letters).toBeGreaterThan(5);
  const { frames } = heavy;
  await patiently(() => letters).toBeGreaterThan(30);
  // A busy machine may hold a letter up for so long that the typing seems to have ended.
  expect(heavy.frames - frames).toBeLessThan(3);
  clearInterval(typing);
  await patiently(() => heavy.frames).toBeGreaterThan(frames);
  pause();
});
