import { describe, expect, it, vi } from 'vitest';
import { isAbortError } from '../failure';
import { BoundedCache } from './boundedCache';
import { createLatest } from './latest';
import { createKeyedMutex, createMutex } from './mutex';
import { createRepeater } from './repeat';
import { flag, json, oneOf, storedValue } from './storedValue';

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
    expect(await run('b', () => 'passed')).toBe('passed');
    first.finish();
    await slow;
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
    cache.get('a');
    cache.set('c', 'C');
    expect(release.mock.calls).toEqual([['B']]);
    expect([cache.get('a'), cache.get('b'), cache.get('c')]).toEqual(['A', undefined, 'C']);
    expect(cache.take('a')).toBe('A');
    cache.set('c', 'D');
    cache.clear();
    expect(release.mock.calls).toEqual([['B'], ['C'], ['D']]);
  });

  it('bounds the weight, but keeps the newest', () => {
    const cache = new BoundedCache<string, string>({ maxEntries: 9, maxWeight: 4, weigh: (text) => text.length });
    cache.set('a', '12');
    cache.set('b', '12');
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
    expect(storedValue({ ...place('{'), form, otherwise: [] }).load()).toEqual([]);
    expect(storedValue({ ...place('{}'), form, otherwise: [] }).load()).toEqual([]);
    expect(storedValue({ ...place('[1]'), form, otherwise: [] }).load()).toEqual([1]);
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
    expect([second.accept(), first.accept(), third.accept()]).toEqual([true, false, true]);
    requests.cancel();
    expect([third.isLatest(), third.accept()]).toEqual([false, false]);
    expect(requests.begin().accept()).toBe(true);
  });
});

describe('a repeater', () => {
  const timers: { ms: number; run(): void }[] = [];
  const clock = {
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
      await vi.waitFor(() => expect(timers).toMatchObject([{ ms }]));
      timers.pop()?.run();
    }
    expect(await result).toBe('fresh');
    await expect(run(() => Promise.reject(new Error('refused')))).rejects.toThrow('refused');
  });

  it('ends with the next run, and when it is stopped', async () => {
    const replaced = run(() => Promise.reject(passing)).catch(isAbortError);
    await vi.waitFor(() => expect(timers).toHaveLength(1));
    const stopped = run(() => Promise.reject(passing)).catch(isAbortError);
    stop();
    expect(await Promise.all([replaced, stopped])).toEqual([true, true]);
  });
});
