/*
 * Runs the sign-in through the provider's page against a fake disk, and the later renewal of the
 * token. A plain `fetch` of the sign-in address plays the browser: it follows the redirect back to
 * the server's callback and returns the result page. Time passes only on the scene's clock, so
 * months take no waiting, and restarts give the server the occasion to renew.
 */
import { describe, expect, it } from 'vitest';
import { DISK_CLIENT, DISK_LOGIN } from '../testing/fakeCloudDisk';
import { API, startDiskScene, until } from './testing/diskScene';

const DAY_MS = 24 * 60 * 60_000;

async function beginSignIn() {
  const scene = await startDiskScene();
  await scene.configure(DISK_CLIENT);
  const { authUrl } = await scene.anna.post(`${API}/oauth/start`);
  return { ...scene, authUrl: authUrl as string };
}

type SignIn = Awaited<ReturnType<typeof beginSignIn>>;

describe('signing in', () => {
  it('needs the keys of an application', async () => {
    const { anna } = await startDiskScene();
    expect((await anna.call('POST', `${API}/oauth/start`)).status).toBe(400);
  });

  // The second visit to the same address brings back a state that `takeState` has already deleted,
  // hence the 400.
  it('connects the disk, with a state that counts once', async () => {
    const { authUrl, status } = await beginSignIn();
    expect(new URL(authUrl).searchParams.get('redirect_uri')).toBe((await status()).callbackUrl);
    expect(await (await fetch(authUrl)).text()).toContain('«Проверить»');
    expect(await status()).toMatchObject({ connected: true, accountLogin: DISK_LOGIN });
    expect((await fetch(authUrl)).status).toBe(400);
  });

  // Each case changes the scene between the start and the callback. Ten minutes is exactly the
  // lifetime of a state, which already counts as expired at that moment. The last two cases have a
  // valid state and fail later, at the missing code and at the exchange.
  it.each<[string, (scene: SignIn) => unknown, string]>([
    ['a forged state', (scene) => Object.assign(scene, { authUrl: `${scene.authUrl}x` }), 'устарела'],
    ['an old state', ({ clock }) => Object.assign(clock, { time: clock.time + 10 * 60_000 }), 'устарела'],
    ['a no', ({ disk }) => Object.assign(disk.behaviour, { deniesSignIn: true }), 'не был разрешён'],
    ['a wrong secret', ({ configure }) => configure({ clientSecret: 'wrong' }), 'не выдал токен'],
  ])('stores nothing after %s', async (_name, spoil, text) => {
    const scene = await beginSignIn();
    await spoil(scene);
    // Reads `scene.authUrl` only now, since the forged state replaces it.
    expect(await (await fetch(scene.authUrl)).text()).toContain(text);
    expect((await scene.status()).hasOAuthToken).toBe(false);
  });
});

describe('renewal', () => {
  async function signedIn() {
    const scene = await beginSignIn();
    await fetch(scene.authUrl);
    /** Closing waits for the renewal that the start began. Returns how often tokens have been asked for. */
    async function passDays(days: number): Promise<number> {
      scene.clock.time += days * DAY_MS;
      await scene.server.restart();
      await scene.server.restart();
      return scene.disk.steps.filter((step) => step === 'token').length;
    }
    return { ...scene, passDays };
  }

  it('comes after three months, each time with the newest refresh token', async () => {
    const { anna, passDays } = await signedIn();
    // The count includes the token request of the sign-in itself, so 89 days leave it at 1. Day 90
    // makes it 2, and the next renewal is due 90 days after that one. The calls build on each
    // other and must run in this order.
    expect([await passDays(89), await passDays(1), await passDays(90)]).toEqual([1, 2, 3]);
    expect((await anna.call('POST', `${API}/test`)).status).toBe(200);
  });

  it('keeps the working token when it fails, and is tried again', async () => {
    const { disk, server, passDays, status } = await signedIn();
    disk.behaviour.refusals.token = 500;
    await passDays(90);
    expect(await status()).toMatchObject({ connected: true, lastError: expect.stringContaining('обновить токен') });
    disk.behaviour.refusals = {};
    await server.restart();
    // The renewal runs on after the start, so the error disappears a little later.
    await until(async () => expect((await status()).lastError).toBeUndefined());
  });

  it('does not replace a pasted token', async () => {
    const { connect, passDays } = await signedIn();
    await connect();
    expect(await passDays(100)).toBe(1);
  });
});
