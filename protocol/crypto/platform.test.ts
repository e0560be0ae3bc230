/*
 * Checks that deriving without Web Crypto rejects with a `Failure` fit to show.
 */
import { afterEach, expect, it, vi } from 'vitest';

afterEach(() => vi.unstubAllGlobals());

it('a browser without cryptography says how to get it', async () => {
  vi.stubGlobal('crypto', {});
  // `platform` reads `crypto` once, on loading, so the stub must precede fresh imports; both then
  // share one `Failure` class.
  vi.resetModules();
  const { deriveAuthPassword } = await import('./derive');
  const { Failure } = await import('./platform');
  const problem = await deriveAuthPassword('password').catch((error: unknown) => error);
  expect(problem).toBeInstanceOf(Failure);
  expect(problem).toHaveProperty('message', 'Откройте QEL по https: иначе браузер не разрешает шифрование.');
});
