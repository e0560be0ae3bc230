import { once } from 'node:events';
import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { type Duplex, Readable, type Writable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { createAnswerRules, type Failure } from './answers';
import { createDirection, type LineSettings } from './direction';
import { filterEvents } from './events';

/**
 * As to a server in another country: on an instant line, half of the faults can't be seen. With QEL_DELAY_MS=350,
 * QEL_JITTER_MS=300 or QEL_WEBSOCKETS=refused, a journey may show more of them.
 */
const USUAL: LineSettings = {
  delayMs: Number(process.env.QEL_DELAY_MS ?? 60),
  jitterMs: Number(process.env.QEL_JITTER_MS ?? 0),
  bandwidth: Number.POSITIVE_INFINITY,
  webSockets: (process.env.QEL_WEBSOCKETS ?? 'pass') as LineSettings['webSockets'],
};

/** For measurements. */
export const INSTANT: Partial<LineSettings> = { delayMs: 0 };

/**
 * A line from one person's device to the server, under an address of its own:
 *
 *   const late = anna.line.hold('POST /api/rooms/create');
 *   …
 *   late.release();
 *
 * Its delay and bandwidth may change at any time.
 */
export async function openLine(server: { url: string }, settings: Partial<LineSettings> = {}) {
  // It must not close a connection in the moment when the next request arrives.
  const entrance = createServer({ keepAliveTimeout: 0 });
  const connections = new Set<Socket>();
  const { take, ...rules } = createAnswerRules();
  let isCut = false;

  const line = {
    ...USUAL,
    ...settings,
    ...rules,
    url: '',
    /** Breaks every connection, an open WebSocket too, and lets no new one through. */
    cut(): void {
      isCut = true;
      for (const connection of connections) connection.destroy();
    },
    mend(): void {
      isCut = false;
    },
    close(): void {
      line.cut();
      entrance.close();
    },
  };
  const [toServer, toClient] = [createDirection(line), createDirection(line)];

  const forward = ({ method, headers, url = '' }: IncomingMessage) =>
    request(new URL(url, server.url), { method, headers, agent: false });

  function passRequest(asked: IncomingMessage, reply: ServerResponse): void {
    const rule = take(`${asked.method} ${asked.url}`);
    if (rule?.failure && rule.failure !== 'no answer') {
      const { status, type, body } = describe(rule.failure);
      const answer = () => {
        reply.writeHead(status, { 'content-type': `${type}; charset=utf-8` });
        pass(Readable.from([Buffer.from(body)]), toClient(), reply);
      };
      asked.pipe(toServer()).on('end', answer).resume();
      return;
    }
    const outgoing = forward(asked);
    let isAnswered = false;
    outgoing.on('response', async (answer) => {
      isAnswered = true;
      await rule?.hold?.();
      // Browsers repeat a request by themselves when a connection that they used before ends without a word.
      if (rule?.failure) return reply.socket?.end('no answer');
      reply.writeHead(answer.statusCode ?? 500, answer.headers);
      pass(answer, toClient(), reply);
    });
    outgoing.on('error', () => isAnswered || reply.destroy());
    reply.on('close', () => outgoing.destroy());
    pass(asked, toServer(), outgoing);
  }

  function passWebSocket(asked: IncomingMessage, client: Duplex): void {
    if (line.webSockets === 'refused') client.end('HTTP/1.1 403 Forbidden\r\nContent-Length: 0\r\n\r\n');
    if (line.webSockets !== 'pass') return;
    const outgoing = forward(asked);
    const giveUp = () => client.destroy();
    outgoing.on('response', giveUp).on('error', giveUp);
    outgoing.on('upgrade', ({ rawHeaders }, upstream, start) => {
      const events = filterEvents(take);
      const arriving = toClient();
      arriving.write(`HTTP/1.1 101 Switching Protocols\r\n${listHeaders(rawHeaders)}\r\n`);
      upstream.unshift(start);
      pass(client, events.toServer, toServer(), upstream);
      pass(upstream, events.toClient, arriving, client);
    });
    // The request has no body, but takes its time.
    toServer()
      .on('end', () => outgoing.end())
      .resume()
      .end();
  }

  entrance.on('connection', (connection) => {
    connections.add(connection);
    connection.on('close', () => connections.delete(connection));
    if (isCut) connection.destroy();
  });
  entrance.on('request', passRequest);
  entrance.on('upgrade', passWebSocket);
  await once(entrance.listen(0), 'listening');
  line.url = `http://localhost:${(entrance.address() as AddressInfo).port}`;
  return line;
}

export type Line = Awaited<ReturnType<typeof openLine>>;

/** A broken connection breaks its other end too, also one that has gone before anything could pass. Nobody is to be told. */
function pass(...streams: (Readable | Writable)[]): void {
  pipeline(streams as Duplex[]).catch(() => {
    for (const stream of streams) stream.destroy();
  });
}

function describe(failure: Exclude<Failure, 'no answer'>) {
  if (failure === 'web page') return { status: 200, type: 'text/html', body: '<!doctype html><title>Wi-Fi</title>' };
  const { status, error } = failure;
  return { status, type: 'application/json', body: JSON.stringify({ error }) };
}

function listHeaders(rawHeaders: string[]): string {
  return rawHeaders.map((text, index) => (index % 2 ? `${text}\r\n` : `${text}: `)).join('');
}
