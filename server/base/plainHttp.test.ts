/*
 * Sends plain and encrypted traffic to the same port of a server with TLS. The plain tests write
 * raw text to a socket and read until the connection ends, so an empty result means that it was
 * dropped without an answer. The TLS clients are given the authority of a certificate made for
 * this run.
 */
import { once } from 'node:events';
import { get } from 'node:https';
import { connect } from 'node:net';
import { text } from 'node:stream/consumers';
import { io } from 'socket.io-client';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { createCertificates } from '../../scripts/x509.mjs';
import { startTestServer, type TestServer } from '../testing/testServer';

const { authority: ca, certificate: cert, key } = await createCertificates(['localhost']);
let server: TestServer;

beforeAll(async () => {
  server = await startTestServer({ tls: { cert, key }, maxSilenceMs: 500 });
});
afterAll(() => server.close());

/** Without TLS, as it stands on the wire. */
async function send({ url }: TestServer, ...pieces: string[]): Promise<string> {
  const socket = connect(Number(new URL(url).port), 'localhost');
  for (const piece of pieces) {
    socket.write(piece);
    // Keeps the pieces apart, so that the server's first read can hold just the `G`, which it must
    // put back for the HTTP parser.
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  return text(socket);
}

// A text is the address that a 307 leads to, a number the status of an answer without one.
it.each([
  ['a page', 'qel.home:3000', '/chats?open=1&name=%D0%AF', 'https://qel.home:3000/chats?open=1&name=%D0%AF'],
  ['an address without a port', '192.168.1.5', '/', 'https://192.168.1.5:80/'],
  ['an IPv6 address', '[fd00::5]:3000', '/', 'https://[fd00::5]:3000/'],
  ['a path like another host', 'qel.home:3000', '//other.example/', 'https://qel.home:3000//other.example/'],
  ['a host that leads elsewhere', 'qel.home@other.example', '/', 400],
  ['a path that leads elsewhere', 'qel.home:3000', '@other.example/', 400],
  ['a port that is none', 'qel.home:99999', '/', 400],
  ['a request of an open page', 'qel.home:3000', '/api/rooms', 503],
  ['its event channel', 'qel.home:3000', '/socket.io/?EIO=4', 503],
  ['its download', 'qel.home:3000', '/uploads/1', 503],
  ['its next screen', 'qel.home:3000', '/assets/settings-0z9y.js', 503],
])('plain http: %s', async (_, host, path, expected) => {
  const answer = await send(server, 'G', `ET ${path} HTTP/1.1\r\nHost: ${host}\r\n`, '\r\n');
  const status = Number(/^HTTP\/1.1 (\d+) /.exec(answer)?.[1]);
  const location = /^location: (.*)\r$/im.exec(answer)?.[1];
  expect([status, location]).toEqual(typeof expected === 'string' ? [307, expected] : [expected, undefined]);
});

it('answers requests, WebSockets and long polls over TLS', async () => {
  const [health] = await once(get(`${server.url}/api/health`, { ca }), 'response');
  expect(await text(health)).toBe('{"ok":true}');
  for (const transport of ['websocket', 'polling']) {
    const events = io(server.url, { transports: [transport], ca, reconnection: false, forceNew: true });
    // No token is sent, so a refusal is expected. That it arrives shows that the transport works
    // over TLS.
    const [refusal] = await once(events as never, 'connect_error');
    events.close();
    expect([transport, refusal.message]).toEqual([transport, 'Unauthorized']);
  }
});

it('drops connections that say nothing or never finish', async () => {
  // The second is handed to the HTTP server with its timer still running, so the limit of 500 ms
  // ends both.
  expect(await Promise.all([send(server), send(server, 'GET / HT')])).toEqual(['', '']);
});

it('closes at once, whatever such connections are open', async () => {
  // Without the short silence limit, so that it is closing the server that ends the connections.
  const patient = await startTestServer({ tls: { cert, key } });
  // Its first byte sends it to TLS, which clears its timer. As the handshake isn't completed, the
  // socket stays among those that `preClose` destroys.
  const halfHandshake = '\x16\x03\x01\x02';
  const open = [send(patient), send(patient, 'GET / HT'), send(patient, halfHandshake)];
  expect(await send(patient, 'GET / HTTP/1.1\r\n\r\n')).toContain('400'); // and so the others have been accepted
  await patient.close();
  expect(await Promise.all(open)).toEqual(['', '', '']);
}, 20_000);
