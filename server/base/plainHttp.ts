import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import type { FastifyInstance } from 'fastify';

/** The first byte of every TLS connection, and of no HTTP request. */
const TLS_HANDSHAKE = 0x16;

/**
 * For a server with https. Old bookmarks lead to http on the same port, and browsers complete a typed address so: they
 * are sent on to https. Pages that are still open find no server until they are reloaded.
 */
export function redirectPlainHttp(http: FastifyInstance): void {
  const { server } = http;
  const [startTls] = server.listeners('connection') as [(socket: Socket) => void];
  const plainServer = createServer(redirectToHttps);
  /** By where they come from: a TLS socket doesn't tell which of them it has taken over. */
  const withoutTls = new Map<string, Socket>();

  server.off('connection', startTls);
  server.on('connection', (socket: Socket) => {
    const origin = originOf(socket);
    // From the start, not from the last byte: a redirect takes no time.
    const timeLimit = setTimeout(() => socket.destroy(), server.timeout);
    withoutTls.set(origin, socket);
    socket.once('close', () => {
      clearTimeout(timeLimit);
      if (withoutTls.get(origin) === socket) withoutTls.delete(origin);
    });
    socket.on('error', () => {});
    socket.once('readable', () => {
      const start: Buffer | null = socket.read();
      if (!start) return void socket.destroy();
      socket.unshift(start);
      if (start[0] !== TLS_HANDSHAKE) return void plainServer.emit('connection', socket);
      clearTimeout(timeLimit);
      startTls.call(server, socket);
    });
  });
  server.on('secureConnection', (socket: Socket) => withoutTls.delete(originOf(socket)));
  http.addHook('preClose', async () => {
    for (const socket of withoutTls.values()) socket.destroy();
  });
}

/** Tells connections apart. */
export function originOf({ remoteAddress, remotePort }: Socket): string {
  return `${remoteAddress} ${remotePort}`;
}

/**
 * What an open page asks for. Sent on to https, its requests would lose their token, which signs the person out, and its
 * code would start the whole page a second time.
 */
const FOR_OPEN_PAGES = /^\/(api|assets|socket\.io|uploads)\//;

/** Not for good: browsers would remember it when the server goes back to http. */
function redirectToHttps({ url = '', headers }: IncomingMessage, response: ServerResponse): void {
  const [, host, port = '80'] = /^([\w.-]+|\[[\da-f:.]+\])(?::(\d+))?$/i.exec(headers.host ?? '') ?? [];
  const address = `https://${host}:${port}${url}`;
  const isForOpenPage = FOR_OPEN_PAGES.test(url);
  const canRedirect = !isForOpenPage && host && url.startsWith('/') && URL.canParse(address);
  response.writeHead(isForOpenPage ? 503 : canRedirect ? 307 : 400, {
    connection: 'close',
    'cache-control': 'no-store',
    ...(canRedirect && { location: new URL(address).href }),
  });
  response.end();
}
