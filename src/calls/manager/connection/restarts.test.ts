import { describe, expect, it } from 'vitest';
import { createManualClock } from '../../../core/session/testing/manualClock';
import { createRestarts } from './restarts';

function watch() {
  const clock = createManualClock();
  const seen = { state: 'connected' as RTCIceConnectionState, isOnline: true, restartedAt: [] as number[] };
  const restarts = createRestarts({
    clock,
    getState: () => seen.state,
    isOnline: () => seen.isOnline,
    restart: () => seen.restartedAt.push(clock.now()),
  });
  const become = (state: RTCIceConnectionState) => {
    seen.state = state;
    restarts.iceStateChanged();
    if (state === 'failed') restarts.connectionFailed();
  };
  /** In small steps, as real timers run. */
  const pass = (ms: number) => {
    for (let passed = 0; passed < ms; passed += 100) clock.pass(100);
  };
  return { seen, restarts, become, pass };
}

describe('a broken connection', () => {
  it('gets some time to recover by itself', () => {
    const { seen, become, pass } = watch();
    become('disconnected');
    pass(2400);
    become('connected');
    pass(10_000);
    expect(seen.restartedAt).toEqual([]);

    become('disconnected');
    pass(2700);
    expect(seen.restartedAt).toHaveLength(1);
  });

  it('is tried again less and less often, until the network returns', () => {
    const { seen, restarts, become, pass } = watch();
    const waits: number[] = [];
    for (let attempt = 0; attempt < 7; attempt += 1) {
      const before = seen.restartedAt.length;
      become('failed');
      for (let waited = 0; waited <= 9000 && seen.restartedAt.length === before; waited += 100) {
        pass(100);
        if (seen.restartedAt.length > before) waits.push(waited);
      }
    }
    expect(waits).toEqual([0, 1400, 5900, 7900, 7900, 7900]);

    restarts.rearm();
    pass(100);
    expect(seen.restartedAt).toHaveLength(7);
  });

  it.each<[string, (watched: ReturnType<typeof watch>) => void]>([
    ['without a way for signals', ({ seen }) => (seen.isOnline = false)],
    ['when it recovers in the meantime', ({ seen }) => (seen.state = 'connected')],
    ['after the end', ({ restarts }) => restarts.close()],
  ])('is left alone %s', (_, happen) => {
    const watched = watch();
    watched.become('failed');
    happen(watched);
    watched.pass(10_000);
    expect(watched.seen.restartedAt).toEqual([]);
  });
});
