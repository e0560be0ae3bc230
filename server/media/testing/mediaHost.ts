/*
 * Plays a remote file host for tests, on a free loopback port. Requests are noted first, then
 * matched by path to a table of handlers, so unknown paths that get 404 are noted as well.
 */
import { createServer, type IncomingMessage, type RequestListener, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

/** Bytes that begin as an MP4 file does. No player could play them. */
export function sampleFilm(size = 20_000): Buffer {
  const film = Buffer.alloc(size, 'one frame after the other ');
  film.write('\0\0\0\x18ftypmp42', 'latin1');
  return film;
}

/** Answers as a file server does, with ranges. */
export function serveBytes(bytes: Buffer, type: string): RequestListener {
  return (request: IncomingMessage, response: ServerResponse) => {
    const range = /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '');
    const first = Number(range?.[1] ?? 0);
    // An open end such as `bytes=5-` leaves "" here, so `||` and not `??` puts in the length: of
    // 10 bytes, 5 to 9 are sent. An end past the file is cut to its last byte.
    const last = Math.min(Number(range?.[2] || bytes.length), bytes.length - 1);
    if (first > last) return response.writeHead(416, { 'content-range': `bytes */${bytes.length}` }).end();
    response.writeHead(range ? 206 : 200, {
      'content-type': type,
      'content-length': last - first + 1,
      'accept-ranges': 'bytes',
      ...(range && { 'content-range': `bytes ${first}-${last}/${bytes.length}` }),
    });
    return response.end(bytes.subarray(first, last + 1));
  };
}

/** Stands for an outside host. The server under test reaches it with `mediaHosts: ['localhost']`. */
export async function startMediaHost(routes: Record<string, RequestListener>) {
  const requests: IncomingMessage[] = [];
  const host = createServer((request, response) => {
    requests.push(request);
    // The query is cut off, so a route matches whatever parameters follow its path.
    const route = routes[request.url?.split('?')[0] ?? ''];
    if (route) route(request, response);
    else response.writeHead(404).end();
  });
  await new Promise<void>((listening) => host.listen(0, '127.0.0.1', listening));
  const { port } = host.address() as AddressInfo;
  return {
    url: `http://localhost:${port}`,
    port,
    requests,
    close(): void {
      host.close();
      // `close` takes no new connections but lets running answers go on; this cuts them too.
      host.closeAllConnections();
    },
  };
}

export type MediaHost = Awaited<ReturnType<typeof startMediaHost>>;
