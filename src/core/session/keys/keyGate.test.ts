/*
 * Records begins and ends in one shared array, so a single comparison shows both which work
 * overlapped and what had to wait.
 */
import { expect, it } from 'vitest';
import { createKeyGate } from './keyGate';

const pause = () => new Promise((resolve) => setTimeout(resolve));

it('replaces the key only while nothing uses it, and lets later uses wait', async () => {
  const gate = createKeyGate();
  const order: string[] = [];
  const use = (name: string) =>
    gate.use(async () => {
      order.push(`${name} begins`);
      await pause();
      order.push(`${name} ends`);
    });
  const first = [use('a'), use('b')];
  // A use first awaits the last replacement, so its work begins a microtask later. Without this
  // turn the replacement would be asked for before "a" and "b" run, and they would wait for it.
  await Promise.resolve();
  const replacement = gate.replace(async () => void order.push('replaced'));
  await Promise.all([...first, replacement, use('c')]);
  expect(order).toEqual(['a begins', 'b begins', 'a ends', 'b ends', 'replaced', 'c begins', 'c ends']);
});

it('runs one replacement after the other', async () => {
  const gate = createKeyGate();
  const order: string[] = [];
  const renewal = gate.replace(async () => {
    await pause();
    order.push('renewed');
  });
  await Promise.all([renewal, gate.replace(async () => void order.push('new password'))]);
  expect(order).toEqual(['renewed', 'new password']);
});
