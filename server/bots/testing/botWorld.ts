/*
 * Builds the surroundings that bot tests share: a server, a fake AI provider, three registered
 * people and a group. It also registers the teardown, which fails a test during which anything was
 * logged with console.error.
 */
import { format } from 'node:util';
import { expect, onTestFinished, vi } from 'vitest';
import { generateEcdhKeyPair } from '../../../protocol/crypto/keyPair';
import { startFakeAiProvider } from '../../testing/fakeAiProvider';
import { type Device, makeGroup, PUBLIC_KEY, register } from '../../testing/testPerson';
import { startTestServer, type TestServerOptions } from '../../testing/testServer';

/** A server with a provider set up, and a group of Anna, who owns it, and Boris. The developer is no member. */
export async function startBotWorld(options: TestServerOptions = {}) {
  // Set before the server starts, so that errors during its start count too.
  const errors = vi.spyOn(console, 'error');
  const server = await startTestServer({ devCode: 'code', ...options });
  const provider = await startFakeAiProvider();
  const annaKeys = await generateEcdhKeyPair();
  const anna = await register(server, 'anna', { displayName: 'Анна', publicKeyJwk: annaKeys.publicKeyJwk });
  const boris = await register(server, 'boris', { displayName: 'Борис', publicKeyJwk: PUBLIC_KEY });
  const dev = await register(server, 'dev');
  // Registered before the provider is configured, so that a failure in the steps below still
  // closes everything.
  onTestFinished(async () => {
    for (const device of [anna, boris, dev]) device.leave();
    await server.close();
    await provider.close();
    // The calls are read before mockRestore, which forgets them. The expectation comes last,
    // because its failure would skip the rest of the cleanup.
    const logged = errors.mock.calls.map((call) => format(...call));
    errors.mockRestore();
    expect(logged).toEqual([]);
  });

  await dev.post('/api/dev/activate', { code: 'code' });
  const configure = (changes: object) => dev.post('/api/dev/ai-bot/config', changes);
  await configure(provider.settings);
  const roomId = await makeGroup(anna, boris);
  const status = () => dev.get('/api/dev/ai-bot/status');
  return { server, provider, anna, annaKeys, boris, dev, roomId, configure, status };
}

/** Waits as long as a busy machine may need. */
export const eventually = <Value>(read: () => Value) => expect.poll(read, { interval: 10 });

/**
 * Covers all that the device has received so far. A test that wants to count from a certain moment
 * empties `device.received` first.
 */
export const payloadsOf = (device: Device, name: string) =>
  device.received.filter(({ event }) => event === name).map(({ payload }) => payload);
