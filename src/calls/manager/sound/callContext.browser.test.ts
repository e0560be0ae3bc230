import { expect, it, vi } from 'vitest';
import { CallContext } from './callContext';

it("takes the system's own rate where the browser lets no stream into another, and asks once", async () => {
  const rates: (number | undefined)[] = [];
  const RealContext = AudioContext;
  vi.stubGlobal(
    'AudioContext',
    class extends RealContext {
      constructor(options?: AudioContextOptions) {
        super(options);
        rates.push(options?.sampleRate);
      }
      override createMediaStreamSource(): never {
        throw new DOMException('Different sample rates', 'NotSupportedError');
      }
    },
  );
  const contexts = [new CallContext(), new CallContext()];
  for (const context of contexts) context.get();
  // The first two are the probe, run by the first get; its kept answer leaves both calls one
  // context without a rate.
  expect(rates).toEqual([44_100, 48_000, undefined, undefined]);
  await Promise.all(contexts.map((context) => context.close()));
});
