/*
 * Builds the small HTML page that closes a sign-in and tells the window that opened it how it
 * went. The script and the style are constants whose hashes stand in the content security policy,
 * so the browser runs just these two inline pieces. What differs between success and failure goes
 * into the markup instead.
 */
import { createHash } from 'node:crypto';
import type { FastifyReply } from 'fastify';
import { YADISK_OAUTH_MESSAGE } from '../../protocol/cloudDisk';
import type { Refusal } from '../base/refusal';

/**
 * Reads the outcome from `data-ok` because its own text must stay the same for its hash to match.
 * The message reaches the opener only if that has the same origin.
 */
const SCRIPT = `window.opener?.postMessage({ type: '${YADISK_OAUTH_MESSAGE}', ok: document.body.dataset.ok === 'true' }, location.origin);`;

const STYLE = `
  :root { color-scheme: dark light; font: 16px/1.5 system-ui, sans-serif; }
  body { display: grid; place-content: center; min-height: 100vh; margin: 0; text-align: center; }
  main { max-width: 400px; padding: 24px; }
  h1 { font-size: 20px; }
`;

/**
 * A browser hashes the exact text between the tags: even a space added around `${SCRIPT}` or
 * `${STYLE}` in the page would block it.
 */
const hashOf = (source: string) => `'sha256-${createHash('sha256').update(source).digest('base64')}'`;

const HEADERS = {
  'content-security-policy': `default-src 'none'; script-src ${hashOf(SCRIPT)}; style-src ${hashOf(STYLE)}; frame-ancestors 'none'`,
  // The page's address holds the code.
  'referrer-policy': 'no-referrer',
  'cache-control': 'no-store',
};

/** Ends a sign-in, in the window that it ran in. Only the server's own texts go into the page. */
export function sendResultPage(reply: FastifyReply, failure?: Refusal): FastifyReply {
  const title = failure ? 'Не удалось подключить Яндекс Диск' : 'Яндекс Диск подключён';
  const advice = failure ? 'Вернитесь в QEL и попробуйте ещё раз.' : 'Вернитесь в QEL и нажмите «Проверить».';
  return reply
    .code(failure?.status ?? 200)
    .headers(HEADERS)
    .type('text/html; charset=utf-8')
    .send(`<!doctype html>
<html lang="ru">
  <head>
    <meta name="viewport" content="width=device-width, initial-scale=1">
    <title>${title}</title>
    <style>${STYLE}</style>
  </head>
  <body data-ok="${!failure}">
    <main>
      <h1>${title}</h1>
      ${failure ? `<p>${failure.message}</p>` : ''}
      <p>${advice}</p>
    </main>
    <script>${SCRIPT}</script>
  </body>
</html>`);
}
