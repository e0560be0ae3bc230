/*
 * Runs resolveYouTubeViaServer against a fake server. One test follows a successful answer with
 * gaps in it through signing and defaults; the table covers refusals and failures, which must come
 * back as results and leave the user signed in.
 */
import { expect, it } from 'vitest';
import { createFakeAccess, HOME } from './testing/fakeAccess';
import { resolveYouTubeViaServer } from './youTubeStream';

it('signs the stream and its qualities, and fills in what the server left out', async () => {
  // The null entry stands for a broken one: it comes out with the default id, label and height,
  // and with the main stream as its source.
  const qualities = [{ id: '720p', height: 720, src: '/api/media/hd' }, null];
  const access = createFakeAccess(() => Response.json({ ok: true, streamUrl: '/api/media/sd', title: 7, qualities }));
  expect(await resolveYouTubeViaServer(' abcdefghijk ', access)).toMatchObject({
    streamUrl: `${HOME}/api/media/sd?mt=m1`,
    title: '',
    duration: 0,
    qualities: [
      { id: '720p', label: '720p', height: 720, src: `${HOME}/api/media/hd?mt=m2` },
      { id: 'auto', label: 'Авто', height: 360, src: `${HOME}/api/media/sd?mt=m1` },
    ],
  });
  // The spaces are trimmed first, and a bare ID is sent as `v`, not as `url`.
  expect(access.seen.requests[0]?.url).toBe(`${HOME}/api/media/yt-resolve?v=abcdefghijk`);
});

// A 401 with a JSON body is still an answer from the server, so its status is reported. A 401 with
// a page counts as no answer at all.
it.each([
  ['a refusal', () => Response.json({ ok: false, code: 'no_stream', error: 'Нет потока' }), 'no_stream', 'Нет потока'],
  ['success without a stream', () => Response.json({ ok: true }), 'resolve_failed', '(код 200)'],
  ['a bare 401', () => Response.json({}, { status: 401 }), 'resolve_failed', '(код 401)'],
  ['a page with 401', () => new Response('<html>', { status: 401 }), 'network_error', 'Не удалось связаться'],
  ['no answer', () => Promise.reject(new TypeError()), 'network_error', 'Не удалось связаться с сервером'],
])('reports %s, and signs nobody out', async (_, answer, code, text) => {
  const access = createFakeAccess(answer);
  const result = await resolveYouTubeViaServer('https://youtu.be/abcdefghijk', access);
  expect(result).toEqual({ ok: false, code, error: expect.stringContaining(text) });
  expect(access.seen.signedOut).toBe(false);
});
