/*
 * Runs fetchResolvedMediaMeta against a fake network in which each test names the hosts that know
 * a title. A host without an entry replies with an empty 401, so the tests can check who was
 * asked, in which order, and that a refusal doesn't end the session.
 */
import { expect, it } from 'vitest';
import { fetchResolvedMediaMeta } from './mediaMeta';
import { createFakeAccess } from './testing/fakeAccess';

const VIDEO = 'youtu.be/abcdefghijk';

function setUp(answers: Record<string, object>) {
  const access = createFakeAccess(({ hostname }) =>
    answers[hostname] ? Response.json(answers[hostname]) : new Response(null, { status: 401 }),
  );
  return { access, askedHosts: () => access.seen.requests.map(({ url }) => new URL(url).hostname) };
}

it("takes the server's title, cleaned, and asks nobody else", async () => {
  const { access, askedHosts } = setUp({ 'qel.example': { resolved: true, title: 'Море - YouTube', kind: 'evil' } });
  expect(await fetchResolvedMediaMeta(VIDEO, access)).toEqual({ resolved: true, title: 'Море' });
  expect(askedHosts()).toEqual(['qel.example']);
});

it('asks the service, without the token, when the server knows no usable title', async () => {
  const { access } = setUp({
    'qel.example': { resolved: true, title: 'Just a moment...' },
    'rutube.ru': { title: 'Горы', author: { name: ' Канал ' }, duration: 61 },
  });
  const meta = await fetchResolvedMediaMeta('https://rutube.ru/video/abc123/', access);
  expect(meta).toMatchObject({ title: 'Горы', artist: 'Канал', duration: 61 });
  // The first request goes to the home server and the second to rutube.ru, which must not receive
  // the token.
  expect(access.seen.requests.map(({ headers }) => headers.has('Authorization'))).toEqual([true, false]);
});

it('tells no relay what is watched, unless one is named', async () => {
  const { access, askedHosts } = setUp({ 'relay.example': { title: 'Лес' } });
  expect(await fetchResolvedMediaMeta(VIDEO, access)).toBeNull();
  // The relay had a title ready, so the null above also shows that it was left alone.
  expect(askedHosts()).toEqual(['qel.example', 'www.youtube.com']);
  expect(await fetchResolvedMediaMeta(VIDEO, access, 'relay.example')).toMatchObject({ title: 'Лес' });
  // The home server replied 401 in both calls.
  expect(access.seen.signedOut).toBe(false);
});
