import { createHmac, randomBytes } from 'node:crypto';
import type { FastifyRequest } from 'fastify';
import type { Server } from '../base/context';
import { Fields } from '../base/fields';
import { bearerToken } from '../base/http';
import { sameSecret } from '../base/passwords';
import { badRequest, forbidden, notFound, unauthorized } from '../base/refusal';
import { filePieceBytes } from '../base/requestLimits';
import { findCaller } from '../base/sessions';
import { Turns } from '../base/turns';
import { findFile, mayReadAttachment, uploadFolder } from './files';

const SIGNED_PATHS = { '/uploads/': 10 * 60, '/api/media/': 12 * 60 * 60 } as const;

/** For everything that users upload: nothing of it may run as a page of ours. */
export const FILE_HEADERS = { 'content-security-policy': "default-src 'none'; sandbox" };

export const SENDING = {
  cacheControl: false,
  contentType: false,
  get highWaterMark() {
    return filePieceBytes();
  },
};

/** As much as for all other requests together. */
const turns = new Turns(5000, Number.POSITIVE_INFINITY);

export function downloads(server: Server): void {
  const { database, http, settings, now } = server;
  database.migrate('downloads', ['CREATE TABLE signingKey (key TEXT NOT NULL)']);
  if (!database.get('SELECT 1 FROM signingKey')) {
    database.run('INSERT INTO signingKey VALUES (?)', randomBytes(32).toString('hex'));
  }

  http.post('/api/media/sign', async ({ caller, body }) => {
    const resource = new Fields(body).neededText('resource', 1000);
    const lifetime = Object.entries(SIGNED_PATHS).find(([prefix]) => resource.startsWith(prefix))?.[1];
    if (!lifetime || /[?#\s]|\.\./.test(resource)) throw badRequest();
    const exp = Math.ceil(now() / 1000) + lifetime;
    return { mt: `${exp}.${caller.id}.${signature(server, resource, exp, caller.id)}`, exp };
  });

  http.get<{ Params: { name: string } }>('/uploads/:name', { config: { open: true } }, async (request, reply) => {
    const file = findFile(server, request.params.name);
    if (!file) throw notFound('Файл не найден на сервере');
    if (!file.isOpen) {
      const userId = readerId(server, request);
      await takeTurn(userId);
      if (!mayReadAttachment(server, file, userId)) throw forbidden('Нет доступа к файлу');
    }
    reply.headers(FILE_HEADERS).type(file.mime);
    // Names are never used twice. Attachments are kept by the client itself.
    reply.header('cache-control', file.isOpen ? 'public, max-age=31536000, immutable' : 'no-store');
    const fromColdStorage = server.coldStorage?.send(file.name, request, reply);
    return fromColdStorage ?? reply.sendFile(file.name, uploadFolder(settings), SENDING);
  });
}

/**
 * On these routes only the handler finds out who asks. From here on it costs that person's time. However many wait,
 * none is refused: each is a connection, and of those there is a limit.
 */
export function takeTurn(userId: string): Promise<void> {
  return new Promise((begin) => turns.enqueue(userId, begin));
}

/** Who asks for a file: by the token, or by a signature where an element loads it. */
export function readerId(server: Server, request: FastifyRequest): string {
  const token = bearerToken(request);
  if (token) {
    const caller = findCaller(server.database, token);
    if (!caller) throw unauthorized();
    return caller.id;
  }
  const { mt } = request.query as { mt?: unknown };
  const [exp = '', userId = '', signed = ''] = typeof mt === 'string' ? mt.split('.') : [];
  const path = request.url.split('?')[0] ?? '';
  const isValid = Number(exp) * 1000 > server.now() && sameSecret(signed, signature(server, path, Number(exp), userId));
  if (!isValid) throw forbidden('Нет доступа к файлу');
  return userId;
}

function signature({ database }: Server, path: string, exp: number, userId: string): string {
  const key = database.get<{ key: string }>('SELECT key FROM signingKey')?.key ?? '';
  return createHmac('sha256', key).update(`${path}\n${exp}\n${userId}`).digest('base64url');
}
