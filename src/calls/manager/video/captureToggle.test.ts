/*
 * Drives a CaptureToggle whose captures end by hand. Each call of `capture` puts its resolve and
 * reject into `captures`, so a test decides when an opening is answered, declined or fails, and
 * what happens before that. `changes` notes at every onChange whether a stream was there, and
 * `failures` counts the reports. All of it is made anew before each test.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { quiet } from '../testing/testRoom';
import { CaptureToggle } from './captureToggle';

/**
 * An EventTarget, because the toggle listens for 'ended' on the track it shows. Like a real track,
 * `stop` fires no such event.
 */
class TestTrack extends EventTarget {
  isLive = true;
  stop(): void {
    this.isLive = false;
  }
}

class TestStream {
  readonly tracks = [new TestTrack()];
  getTracks = () => this.tracks;
  getVideoTracks = () => this.tracks;
}

let captures: { answer(stream: TestStream | null): void; fail(): void }[];
let changes: boolean[];
let failures: number;
let source: CaptureToggle;

beforeEach(() => {
  captures = [];
  changes = [];
  failures = 0;
  source = new CaptureToggle({
    capture: () =>
      new Promise((resolve, reject) => {
        captures.push({
          answer: (stream) => resolve(stream as unknown as MediaStream),
          fail: () => reject(new Error('busy')),
        });
      }),
    onChange: () => changes.push(source.stream !== null),
    onFailure: () => {
      failures += 1;
    },
  });
});

const live = (...streams: TestStream[]) => streams.map(({ tracks }) => tracks.some(({ isLive }) => isLive));
const as = (stream: TestStream) => stream as unknown as MediaStream;

describe('a source that takes its time', () => {
  it('comes on once, however often it is asked for', async () => {
    const stream = new TestStream();
    // Both calls share one opening: the second finds the first still pending and waits for it, so
    // `capture` runs once.
    const asked = [source.set(true), source.set(true)];
    captures[0]?.answer(stream);
    expect(await Promise.all(asked)).toEqual([true, true]);
    expect([captures.length, changes, live(stream)]).toEqual([1, [true], [true]]);
  });

  it('stays off when it was switched off meanwhile', async () => {
    const stream = new TestStream();
    const asked = source.set(true);
    // No stream is there yet, so switching off changes nothing visible and `changes` stays empty.
    // The late stream is stopped when it arrives.
    expect(await source.set(false)).toBe(false);
    captures[0]?.answer(stream);
    expect(await asked).toBe(false);
    expect([source.stream, changes, live(stream)]).toEqual([null, [], [false]]);
  });

  it.each(['declined', 'failed'])('is off when it was %s', async (how) => {
    const asked = source.set(true);
    if (how === 'declined') captures[0]?.answer(null);
    else captures[0]?.fail();
    expect(await asked).toBe(false);
    expect([source.isWanted, failures]).toEqual([false, how === 'failed' ? 1 : 0]);
  });
});

describe('a source that is on', () => {
  let stream: TestStream;
  // Runs after the outer beforeEach, so `captures[0]` is used up and `changes` already holds one
  // true.
  beforeEach(async () => {
    stream = new TestStream();
    const asked = source.set(true);
    captures[0]?.answer(stream);
    await asked;
  });

  it('goes off with its device', async () => {
    stream.tracks[0]?.dispatchEvent(new Event('ended'));
    await quiet();
    expect([source.isWanted, source.stream, changes]).toEqual([false, null, [true, false]]);
  });

  it('can show another picture', async () => {
    const next = new TestStream();
    expect(await source.replace(async () => as(next))).toBe(true);
    expect(source.stream).toBe(next);
    expect(live(stream, next)).toEqual([false, true]);
    expect(await source.replace(async () => null)).toBe(false);
    expect(source.stream).toBeNull();
  });

  it('can go off and on while the picture changes', async () => {
    const [late, again] = [new TestStream(), new TestStream()];
    let arrive = (_: MediaStream) => {};
    const replaced = source.replace(() => new Promise((resolve) => (arrive = resolve)));
    // Refused at once, as the first replacement is still open; the old picture stays.
    expect(await source.replace(async () => null)).toBe(false);
    await source.set(false);
    // Joins the pending replacement instead of capturing. Once `late` arrives and is stopped, the
    // loop in `set` goes round and makes `captures[1]`.
    const asked = source.set(true);
    arrive(as(late));
    expect(await replaced).toBe(false);
    await quiet();
    captures[1]?.answer(again);
    expect(await asked).toBe(true);
    expect(live(stream, late, again)).toEqual([false, false, true]);
  });
});
