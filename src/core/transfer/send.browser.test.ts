/*
 * Puts the XHR and the fetch sender through the same cases with requests that leave the page, so
 * both keep one contract: any status resolves, while silence, a dead line, a cancel or a network
 * failure rejects. Time comes from a test clock whose watches end only by endWatches. The last
 * case is for XHR alone, which can tell how much has left.
 */
import { describe, expect, it } from 'vitest';
import { Unreachable } from '../failure';
import type { Clock } from '../platform';
import { type SendOnce, sendFetchOnce, sendXhrOnce, type UploadBody } from './send';
import { CANCELLED, createTestClock } from './testing/testServer';

const request: UploadBody = {
  method: 'PUT',
  url: '/nowhere',
  headers: {},
  body: new Blob([new Uint8Array(3_000_000)]),
};

/**
 * The time passed to touch grows with the bytes sent, so a watch may exceed 45 000 ms; the default
 * clock matches that number exactly and would run a longer one at once.
 */
const startClock = () => createTestClock((ms) => ms >= 45_000);

describe.each<[string, SendOnce]>([
  ['in a page', sendXhrOnce],
  ['outside', sendFetchOnce],
])('sending %s', (_, send) => {
  it('gives the answer, whatever its status, and tells how much has left', async () => {
    const { clock, watches } = startClock();
    const shares: number[] = [];
    const reply = await send({ ...request, onUploadProgress: (share) => shares.push(share) }, clock);
    expect(reply.status).toBe(404);
    expect(shares.at(-1)).toBe(1);
    expect(watches.size).toBe(0);
  });

  it('ends when the connection is silent for too long', async () => {
    const { clock, endWatches } = startClock();
    const reply = send(request, clock);
    // Works only because both senders set up their connection before they first give up control.
    endWatches();
    await expect(reply).rejects.toThrow(new Unreachable('Превышено время ожидания ответа от сервера'));
  });

  it('ends when the connection returns after a silence: the old line is dead', async () => {
    let reconnect = () => {};
    const onReconnect = (run: () => void) => {
      reconnect = run;
      return () => undefined;
    };
    let now = 0;
    const clock = { ...startClock().clock, now: () => now };
    const moving = send({ ...request, onReconnect }, clock);
    reconnect();
    expect((await moving).status).toBe(404);

    const silent = send({ ...request, onReconnect }, clock);
    // The first reconnect came at 0 ms and left the request alone; this one comes after 6000 ms of
    // silence.
    now = 6000;
    reconnect();
    await expect(silent).rejects.toBeInstanceOf(Unreachable);
  });

  it('ends when it is cancelled', async () => {
    const { clock, watches } = startClock();
    const user = new AbortController();
    const reply = send({ ...request, signal: user.signal }, clock);
    user.abort();
    await expect(reply).rejects.toMatchObject(CANCELLED);
    // An already aborted signal rejects before a watch is set, so the set stays empty.
    await expect(send({ ...request, signal: user.signal }, clock)).rejects.toMatchObject(CANCELLED);
    expect(watches.size).toBe(0);
  });

  it('may be tried again when the network fails', async () => {
    const reply = send({ ...request, url: 'http://localhost:1/' }, startClock().clock);
    await expect(reply).rejects.toThrow(new Unreachable('Ошибка сети при передаче файла'));
  });
});

it('on a slow line, what has left the page may need minutes until it is answered', async () => {
  const timers = new Map<() => void, number>();
  const clock: Clock = {
    now: () => 0,
    after: (ms, run) => {
      timers.set(run, ms);
      return () => timers.delete(run);
    },
  };
  const fiveMinutesPass = () => {
    // The XHR sender calls touch before onUploadProgress, so the timer found here already allows
    // for all the bytes. Looping over a copy lets a callback change the map.
    for (const [run, ms] of [...timers]) if (ms <= 5 * 60_000) run();
  };
  const onUploadProgress = (share: number) => share === 1 && fiveMinutesPass();
  expect((await sendXhrOnce({ ...request, onUploadProgress }, clock)).status).toBe(404);
});
