/*
 * Checks the small helpers for concurrency, caching, storage and retries, giving them maps,
 * throwing functions and a list of timers in place of the real platform. Tasks hang on promises
 * that a test resolves by hand, so the order of events is fixed. The tests of the repeater share
 * one repeater and one list of timers: the first must leave that list empty for the second.
 */
import { describe, expect, it, vi } from 'vitest';
import { isAbortError } from '../failure';
import { BoundedCache } from './boundedCache';
import { coalesced } from './coalesced';
import { createLatest } from './latest';
import { createKeyedMutex, createMutex } from './mutex';
import { createRepeater } from './repeat';
import { flag, json, listOf, oneOf, storedValue } from './storedValue';

/**
 * The executor runs during construction, so `finish` is already the promise's resolver when it is
 * returned.
 */
function held() {
  let finish = () => {};
  const done = new Promise<void>((resolve) => {
    finish = resolve;
  });
  return { done, finish };
}

describe('a mutex', () => {
  it('runs one task at a time, in order, also behind one that failed', async () => {
    const run = createMutex();
    const log: string[] = [];
    const first = held();
    const failing = run(async () => {
      log.push('begins');
      await first.done;
      throw new Error('broken');
    });
    const next = run(() => void log.push('next'));
    // Checked before anything is awaited: the first task begins within `run` itself, while the
    // second waits although it is synchronous.
    expect(log).toEqual(['begins']);
    first.finish();
    await expect(failing).rejects.toThrow('broken');
    await next;
    expect(log).toEqual(['begins', 'next']);
  });

  it('lets other keys pass', async () => {
    const run = createKeyedMutex<string>();
    const first = held();
    const slow = run('a', () => first.done);
    // Key 'a' is still held here, so a queue shared by both keys would never get to this task.
    expect(await run('b', () => 'passed')).toBe('passed');
    first.finish();
    await slow;
  });

  it('makes a task wait that the running one adds', async () => {
    const run = createMutex();
    const log: string[] = [];
    let inner: Promise<void> | undefined;
    await run(async () => {
      // Not awaited inside: the inner task starts only after the outer one ends, so each would
      // wait for the other for ever.
      inner = run(() => void log.push('inner'));
      await Promise.resolve();
      log.push('outer');
    });
    await inner;
    expect(log).toEqual(['outer', 'inner']);
  });

  it('cancels a task at once while it waits, and leaves a running one alone', async () => {
    const run = createMutex();
    const first = held();
    const controller = new AbortController();
    const running = run(() => first.done.then(() => 'finished'), controller);
    const task = vi.fn();
    const waiting = run(task, controller).catch(isAbortError);
    controller.abort();
    expect(await waiting).toBe(true);
    first.finish();
    expect(await running).toBe('finished');
    // The cancelled task keeps its place in the queue. This one comes behind it, so the check of
    // the mock below happens after that turn has passed.
    expect(await run(() => 'free')).toBe('free');
    expect(task).not.toHaveBeenCalled();
  });
});

describe('a bounded cache', () => {
  it('drops and releases what was not used for longest', () => {
    const release = vi.fn();
    const cache = new BoundedCache<string, string>({ maxEntries: 2, release });
    cache.set('a', 'A');
    cache.set('b', 'B');
    // Reading 'a' makes 'b' the one unused for longest, so 'c' pushes out 'b'.
    cache.get('a');
    cache.set('c', 'C');
    expect(release.mock.calls).toEqual([['B']]);
    expect([cache.get('a'), cache.get('b'), cache.get('c')]).toEqual(['A', undefined, 'C']);
    // `take` hands the value over without releasing it: 'A' is missing from the calls below, while
    // the replaced 'C' and the cleared 'D' are there.
    expect(cache.take('a')).toBe('A');
    cache.set('c', 'D');
    cache.clear();
    expect(release.mock.calls).toEqual([['B'], ['C'], ['D']]);
  });

  it('drops what was stored first, if it is told to', () => {
    const cache = new BoundedCache<string, string>({ maxEntries: 2, isFirstInFirstOut: true });
    cache.set('a', 'A');
    cache.set('b', 'B');
    // A replacement keeps its old place, so 'a' is still the first to go when 'c' comes.
    cache.set('a', 'replaced');
    expect(cache.get('a')).toBe('replaced');
    cache.set('c', 'C');
    expect(cache.keys()).toEqual(['b', 'c']);
  });

  it('bounds the weight, but keeps the newest', () => {
    const cache = new BoundedCache<string, string>({ maxEntries: 9, maxWeight: 4, weigh: (text) => text.length });
    cache.set('a', '12');
    cache.set('b', '12');
    // The weights 3 + 2 exceed 4, and 'b' goes because 'a' was just stored again.
    cache.set('a', '123');
    expect([cache.has('a'), cache.has('b')]).toEqual([true, false]);
    cache.set('c', 'much too long');
    expect([cache.has('a'), cache.has('c')]).toEqual([false, true]);
  });
});

describe('a stored value', () => {
  const place = (text: string | null) => {
    const texts = new Map(text === null ? [] : [['key', text]]);
    return {
      texts,
      key: 'key',
      storage: {
        getItem: (name: string) => texts.get(name) ?? null,
        setItem: (name: string, stored: string) => void texts.set(name, stored),
        removeItem: (name: string) => void texts.delete(name),
      },
    };
  };

  it.each([
    [null, 1],
    ['1.5', 1.5],
    ['3', 1],
  ])('reads %j as %j', (text, expected) => {
    expect(storedValue({ ...place(text), form: oneOf([1, 1.5, 2]), otherwise: 1 }).load()).toBe(expected);
  });

  it('takes what it cannot read for the default', () => {
    const form = json((stored) => (Array.isArray(stored) ? stored : undefined));
    // The first text makes `JSON.parse` throw, the second parses but isn't an array; both end in
    // the default.
    expect(storedValue({ ...place('{'), form, otherwise: [] }).load()).toEqual([]);
    expect(storedValue({ ...place('{}'), form, otherwise: [] }).load()).toEqual([]);
    expect(storedValue({ ...place('[1]'), form, otherwise: [] }).load()).toEqual([1]);
  });

  it('keeps the entries of a list that mean something, and nothing of an empty list', () => {
    const isText = (stored: unknown) => typeof stored === 'string';
    const { texts, ...stored } = place('["a", 5, null]');
    const list = storedValue({ ...stored, form: listOf(isText), otherwise: [] });
    expect(list.load()).toEqual(['a']);
    // `listOf` writes an empty list as null, which removes the key, so the map is empty
    // afterwards.
    expect(list.save([])).toBe(true);
    expect([texts.size, list.load()]).toEqual([0, []]);
  });

  it('survives a storage that refuses', () => {
    const refuse = () => {
      throw new Error('denied');
    };
    const storage = { getItem: refuse, setItem: refuse, removeItem: refuse };
    const value = storedValue({ storage, key: 'key', form: flag, otherwise: true });
    value.remove();
    expect([value.load(), value.save(false)]).toEqual([true, false]);
  });
});

describe('the latest answer', () => {
  it('counts alone', () => {
    const requests = createLatest();
    const [first, second, third] = [requests.begin(), requests.begin(), requests.begin()];
    expect([second.isLatest(), third.isLatest()]).toEqual([false, true]);
    // Accepting turn 2 shuts out turn 1, but turn 3 is later and may still follow.
    expect([second.accept(), first.accept(), third.accept()]).toEqual([true, false, true]);
    requests.cancel();
    expect([third.isLatest(), third.accept()]).toEqual([false, false]);
    expect(requests.begin().accept()).toBe(true);
  });

  it('lets later work belong to what was begun last', () => {
    const visits = createLatest();
    const before = visits.join();
    visits.begin();
    const during = visits.join();
    expect([before.isLatest(), during.isLatest()]).toEqual([false, true]);
    visits.cancel();
    // A turn joined after `cancel` takes the number that `cancel` moved on to, so it counts as the
    // latest.
    expect([during.isLatest(), visits.join().isLatest()]).toEqual([false, true]);
  });
});

describe('coalesced work', () => {
  it('runs once more for all who asked during a run', async () => {
    const runs = [held(), held()];
    // The mock records a call before running it, so the first run waits for `runs[0]`, the second
    // for `runs[1]`, and a third ends at once.
    const work = vi.fn(async () => runs[work.mock.calls.length - 1]?.done);
    const ask = coalesced(work);
    const asked = [ask(), ask(), ask()];
    expect(work).toHaveBeenCalledTimes(1);
    for (const { finish } of runs) finish();
    await Promise.all(asked);
    expect(work).toHaveBeenCalledTimes(2);
    await ask();
    expect(work).toHaveBeenCalledTimes(3);
  });

  it('goes on after a failure', async () => {
    const work = vi.fn().mockRejectedValueOnce(new Error('broken')).mockResolvedValue(undefined);
    const ask = coalesced(work);
    await expect(ask()).rejects.toThrow('broken');
    await ask();
    expect(work).toHaveBeenCalledTimes(2);
  });
});

describe('a repeater', () => {
  const timers: { ms: number; run(): void }[] = [];
  const clock = {
    // Nothing fires until a test calls `run`, and cancelling leaves the entry in the list.
    after: (ms: number, run: () => void) => {
      timers.push({ ms, run });
      return () => {};
    },
  };
  const passing = new Error('passes');
  const { run, stop } = createRepeater(clock, (error) => error === passing);

  it('tries again with growing pauses, until it succeeds or another try is pointless', async () => {
    const task = vi.fn().mockRejectedValueOnce(passing).mockRejectedValueOnce(passing).mockResolvedValue('fresh');
    const result = run(task);
    for (const ms of [1000, 2000]) {
      // The pause begins only after the rejection has been handled, hence the polling. Taking the
      // timer out with `pop` lets the next round expect exactly one entry again.
      await expect.poll(() => timers).toMatchObject([{ ms }]);
      timers.pop()?.run();
    }
    expect(await result).toBe('fresh');
    await expect(run(() => Promise.reject(new Error('refused')))).rejects.toThrow('refused');
  });

  it('ends with the next run, and when it is stopped', async () => {
    const replaced = run(() => Promise.reject(passing)).catch(isAbortError);
    // The first run must be in its pause by now: its timer never fires, so only the next `run` can
    // end it.
    await expect.poll(() => timers).toHaveLength(1);
    const stopped = run(() => Promise.reject(passing)).catch(isAbortError);
    // The second task's rejection isn't handled yet, so that run ends without a pause.
    stop();
    expect(await Promise.all([replaced, stopped])).toEqual([true, true]);
  });
});
