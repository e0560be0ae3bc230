import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { finished } from 'node:stream';
import multipart from '@fastify/multipart';
import files from '@fastify/static';
import fastify, { type FastifyError, type FastifyInstance, type FastifyReply, type FastifyRequest } from 'fastify';
import { limitArrivingBodies } from './arrivingBodies';
import type { Caller, ServerSettings } from './context';
import type { Database } from './database';
import { isTooComplex } from './json';
import { badRequest, bodyTooLarge, Refusal, refusalOf, unauthorized } from './refusal';
import { limitRequests } from './requestLimits';
import { keepReserve } from './reserve';
import type { SentBytes } from './sentBytes';
import { findCaller } from './sessions';

declare module 'fastify' {
  interface FastifyRequest {
    /** On routes that aren't open, whose token was found valid. */
    caller: Caller;
  }
  interface FastifyContextConfig {
    /** Needs no token. */
    open?: boolean;
    /** Must work on a full disk too, as everything does that deletes. */
    onFullDisk?: boolean;
  }
}

/** Routes that need more name their own `bodyLimit`. */
const MAX_BODY_BYTES = 64 * 1024;

const CORS = {
  'access-control-allow-origin': '*',
  'access-control-expose-headers': 'Accept-Ranges, Content-Length, Content-Range, ETag',
  'x-content-type-options': 'nosniff',
};
const PREFLIGHT = {
  'access-control-allow-headers': 'Authorization, Content-Type, Range',
  'access-control-allow-methods': 'GET, HEAD, POST, PUT, PATCH, DELETE',
  'access-control-max-age': '86400',
};

export function createHttp(settings: ServerSettings, database: Database, sentBytes: SentBytes): FastifyInstance {
  const maxSilenceMs = settings.maxSilenceMs ?? 60_000;
  const options = {
    bodyLimit: MAX_BODY_BYTES,
    connectionTimeout: maxSilenceMs,
    forceCloseConnections: true,
    frameworkErrors: refuseAddress,
  };
  const http = settings.tls
    ? (fastify({ ...options, https: settings.tls }) as unknown as FastifyInstance)
    : fastify(options);
  http.register(multipart);
  http.register(files, { serve: false });

  http.server.on('request', dropHalfSent);

  // In the order in which each request passes them, after `limitConnections`. What its route costs, the route limits.
  findCallers(http, database);
  limitArrivingBodies(http, maxSilenceMs);
  readJson(http);
  limitRequests(http, sentBytes, settings.maxUnsentBytes);
  keepReserve(http, database, settings.dataFolder);
  http.addHook('onSend', readRest);

  http.setNotFoundHandler((_request, reply) => reply.code(404).send({ error: 'Не найдено' }));
  http.setErrorHandler((error: FastifyError | Refusal, request, reply) => {
    const refusal = error instanceof Refusal ? error : refusalFor(error);
    // The route's pattern: addresses hold ids and signatures. A broken connection needs no answer.
    if (refusal.status === 500 && !request.socket.destroyed)
      console.error(`${request.method} ${request.routeOptions.url}:`, error);
    // A range past the end of a file learns its size there.
    if ('headers' in error) reply.headers(error.headers as Record<string, string>);
    return reply
      .code(refusal.status)
      .type('application/json; charset=utf-8')
      .send({ ...refusal.details, error: refusal.message });
  });
  return http;
}

function findCallers(http: FastifyInstance, database: Database): void {
  http.decorateRequest('caller');
  http.addHook('onRequest', async (request, reply) => {
    reply.headers(CORS);
    if (request.method === 'OPTIONS') return reply.code(204).headers(PREFLIGHT).send();
    if (request.is404 || request.routeOptions.config.open) return;
    const caller = findCaller(database, bearerToken(request));
    if (!caller) throw unauthorized();
    request.caller = caller;
    // Browsers would otherwise write every private answer to their disk, which is also slow for large ones.
    reply.header('cache-control', 'no-store');
  });
}

function readJson(http: FastifyInstance): void {
  const parseJson = http.getDefaultJsonParser('error', 'ignore');
  http.removeContentTypeParser('application/json');
  http.addContentTypeParser('application/json', { parseAs: 'string' }, (request, body, done) => {
    // Some requests announce JSON and send nothing.
    if (body === '') done(null, {});
    else if (isTooComplex(body as string)) done(bodyTooLarge());
    else parseJson(request, body as string, done);
  });
}

/** A request that stops in the middle is dropped. One that has arrived may wait for its answer, or read it slowly. */
function dropHalfSent(request: IncomingMessage, response: ServerResponse): void {
  request.on('timeout', (socket: Socket) => socket.destroy());
  response.on('timeout', () => {});
}

/**
 * Where an upload is refused in the middle, the rest is read and thrown away before the answer: a proxy may close the
 * connection with that, and the connection's next request stands behind it. What nobody has begun to read isn't waited
 * for, since it may never come.
 */
function readRest({ raw }: FastifyRequest, _reply: FastifyReply, _payload: unknown, done: () => void): void {
  const isUntouched = raw.readableFlowing === null;
  if (!isUntouched) raw.unpipe().resume();
  if (isUntouched || raw.complete) done();
  else finished(raw, () => done());
}

export function bearerToken(request: FastifyRequest): string {
  const [scheme, token] = (request.headers.authorization ?? '').split(' ');
  return scheme?.toLowerCase() === 'bearer' ? (token ?? '') : '';
}

/** An address that the router can't read passes neither the hooks nor the error handler. */
function refuseAddress(_error: FastifyError, _request: FastifyRequest, reply: FastifyReply): void {
  const { status, message } = badRequest();
  reply.code(status).headers(CORS).send({ error: message });
}

function refusalFor(error: FastifyError): Refusal {
  if (error.statusCode === 413) return bodyTooLarge();
  if (error.statusCode && error.statusCode < 500 && error.statusCode !== 401) {
    return new Refusal(error.statusCode, 'Неверный запрос');
  }
  return refusalOf(error);
}
