/*
 * Runs two HTTP servers, one for the API and sign-in, one for the bytes, over shared maps of
 * folders, files, links and tokens; the contents lie in a temporary directory. Most requests pass
 * through `run`, which records the step and applies the test's `behaviour` before a handler
 * answers. An upload asks for a link, puts the bytes to the second server and then confirms until
 * the file shows. A download goes from link to redirect to bytes. `close` has to be called at the
 * end, since it removes the directory.
 */
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createReadStream, createWriteStream, mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';

export const DISK_TOKEN = 'y0_token-of-the-test-disk';
export const DISK_CLIENT = { clientId: 'id-of-the-test-application', clientSecret: 'secret-of-the-test-application' };
export const DISK_LOGIN = 'test-disk';
/**
 * One year, 31,536,000 seconds. It is only reported to the client: no timer here ends a token.
 */
const DISK_TOKEN_LIFETIME_S = 365 * 24 * 60 * 60;

/** The requests that a test can refuse or hold. "upload" and "download" ask for a link; "put" and "get" carry bytes. */
export type DiskStep = 'quota' | 'folder' | 'upload' | 'put' | 'confirm' | 'download' | 'get' | 'delete' | 'token';

interface Behaviour {
  /** Every request of this step gets this status. */
  refusals: Partial<Record<DiskStep, number>>;
  /** Requests of this step wait for the promise. */
  heldUntil: Partial<Record<DiskStep, Promise<unknown>>>;
  /** Requests of this step are answered by the test. */
  answers: Partial<Record<DiskStep, (response: ServerResponse) => unknown>>;
  /** The token is good for the application's folder alone. */
  appFolderOnly?: boolean;
  /** The person says no on the sign-in page. */
  deniesSignIn?: boolean;
  /** A stored file is this much shorter than what was sent. */
  losesBytes?: number;
  ignoresRanges?: boolean;
}

interface Exchange {
  request: IncomingMessage;
  response: ServerResponse;
  url: URL;
  /** The query's `path`. */
  path: string;
}

/**
 * A stand-in for the cloud disk on loopback: start the server with `...disk.settings`. It accepts `DISK_TOKEN`, and its
 * sign-in page sends the browser straight back with a code for `DISK_CLIENT`. Like the real one, it answers an upload
 * with 202 before the file is there, and redirects downloads to another host, which must not see the token.
 */
export async function startFakeCloudDisk() {
  const storage = mkdtempSync(join(tmpdir(), 'qel-disk-'));
  const behaviour: Behaviour = { refusals: {}, heldUntil: {}, answers: {} };
  const steps: DiskStep[] = [];
  const tokens = new Set([DISK_TOKEN]);
  /** Codes and refresh tokens, each good once, with the access token that ends when it is used. */
  const grants = new Map<string, string>();
  // The roots exist from the start and carry no slash, because `hasParent` cuts a path before its
  // last one.
  const folders = new Set(['disk:', 'app:']);
  // By whole path. `size` is what the disk claims, which `losesBytes` can make smaller than the
  // file at `location`. Another upload to the same path replaces the entry, which is then
  // invisible again.
  const files = new Map<string, { location: string; size: number; isVisible: boolean }>();
  /** Short-lived links, each good once. */
  const links = new Map<string, string>();

  function newLink(base: string, path: string): string {
    const id = randomUUID();
    links.set(id, path);
    return `${base}?link=${id}`;
  }

  // Gives an empty path for an unknown or used link. `put` refuses that path, so no file is ever
  // stored under it and `get` finds nothing there either.
  function takeLink(url: URL): string {
    const id = url.searchParams.get('link') ?? '';
    const path = links.get(id) ?? '';
    links.delete(id);
    return path;
  }

  // For "disk:/Backup/a.bin" this looks for "disk:/Backup".
  const hasParent = (path: string) => folders.has(path.slice(0, path.lastIndexOf('/')));
  const hasToken = ({ headers }: IncomingMessage) => tokens.has(headers.authorization?.replace(/^OAuth /, '') ?? '');

  const handlers: Record<DiskStep, (exchange: Exchange) => unknown> = {
    quota({ response }) {
      // The router's check for this mode goes by the path, and a quota request need not have one,
      // so the refusal is made here.
      if (behaviour.appFolderOnly) return refuse(response, 403, 'ForbiddenError');
      const used = [...files.values()].reduce((sum, { size }) => sum + size, 0);
      const space = { total_space: 10 * 2 ** 30, used_space: used, max_file_size: 2 ** 30 };
      answer(response, 200, { ...space, is_paid: false, user: { login: DISK_LOGIN } });
    },
    // Makes one level at a time: "disk:/a" has to exist before "disk:/a/b". Both refusals have
    // status 409, so a client can tell them apart only by the error's name.
    folder({ response, path }) {
      if (folders.has(path)) return refuse(response, 409, 'DiskPathPointsToExistentDirectoryError');
      if (!hasParent(path)) return refuse(response, 409, 'DiskPathDoesntExistsError');
      folders.add(path);
      answer(response, 201, {});
    },
    upload({ response, path }) {
      if (!hasParent(path)) return refuse(response, 409, 'DiskPathDoesntExistsError');
      answer(response, 200, { href: newLink(`${storageHost.url}/bytes`, path), method: 'PUT' });
    },
    async put({ request, response, url }) {
      // The link is used up even if the request is then refused for its missing length.
      const path = takeLink(url);
      if (!path || !request.headers['content-length']) return refuse(response, 400, 'BadRequestError');
      const location = join(storage, randomUUID());
      // The entry is made only after the whole body is written. If the sender hangs up, this
      // throws and the path keeps what it had before.
      await pipeline(request, createWriteStream(location));
      // With 1000 bytes sent and `losesBytes` at 10, the disk reports 990 and a full download ends
      // after 990.
      files.set(path, { location, size: statSync(location).size - (behaviour.losesBytes ?? 0), isVisible: false });
      response.writeHead(202).end();
    },
    // The first question after an upload gets a 404 but makes the file visible, so the second one
    // gets its size. A client has to ask repeatedly, and `download` refuses the file until then.
    confirm({ response, path }) {
      const file = files.get(path);
      if (file?.isVisible) return answer(response, 200, { size: file.size });
      if (file) file.isVisible = true;
      refuse(response, 404, 'DiskNotFoundError');
    },
    download({ response, path }) {
      if (!files.get(path)?.isVisible) return refuse(response, 404, 'DiskNotFoundError');
      // This leads to the API server first, which wants the token and redirects to the storage
      // server with a fresh link.
      answer(response, 200, { href: newLink(`${apiHost.url}/downloader`, path), method: 'GET' });
    },
    async get({ request, response, url }) {
      const file = files.get(takeLink(url));
      if (!file) return refuse(response, 404, 'DiskNotFoundError');
      // Only a range with both ends counts; "bytes=100-" is answered with the whole file and
      // status 200.
      const range = behaviour.ignoresRanges ? null : /^bytes=(\d+)-(\d+)$/.exec(request.headers.range ?? '');
      // Both ends are inclusive, as in the header and in `createReadStream`. For "bytes=0-99" of
      // 500 bytes the answer is 206 with "bytes 0-99/500" and a length of 100.
      const [start, end] = range ? [Number(range[1]), Number(range[2])] : [0, file.size - 1];
      if (range) response.setHeader('content-range', `bytes ${start}-${end}/${file.size}`);
      response.writeHead(range ? 206 : 200, { 'content-length': end - start + 1 });
      await pipeline(createReadStream(file.location, { start, end, highWaterMark: 512 * 1024 }), response);
    },
    delete({ response, url, path }) {
      if (url.searchParams.get('permanently') !== 'true') return refuse(response, 400, 'BadRequestError');
      // Forgets the entry, visible or not. The bytes stay in the temporary directory until
      // `close`.
      if (!files.delete(path)) return refuse(response, 404, 'DiskNotFoundError');
      response.writeHead(204).end();
    },
    async token({ request, response }) {
      const form = new URLSearchParams(await text(request));
      const isClient =
        form.get('client_id') === DISK_CLIENT.clientId && form.get('client_secret') === DISK_CLIENT.clientSecret;
      if (!isClient) return refuse(response, 400, 'invalid_client');
      // A refresh reads the field "refresh_token"; every other grant type reads "code".
      const grant = form.get(form.get('grant_type') === 'refresh_token' ? 'refresh_token' : 'code') ?? '';
      // This must come before the grant is deleted, which would lose the link to its access token.
      // A code maps to an empty string, so its use ends no token. A refresh token ends the access
      // token it was issued with, and a second use of either fails below.
      tokens.delete(grants.get(grant) ?? '');
      if (!grants.delete(grant)) return refuse(response, 400, 'invalid_grant');
      const pair = { access_token: `y0_${randomUUID()}`, refresh_token: randomUUID() };
      tokens.add(pair.access_token);
      grants.set(pair.refresh_token, pair.access_token);
      answer(response, 200, { ...pair, expires_in: DISK_TOKEN_LIFETIME_S });
    },
  };

  async function run(step: DiskStep, exchange: Exchange): Promise<unknown> {
    // Recorded before the wait, so a test can see that a held request has arrived.
    steps.push(step);
    await behaviour.heldUntil[step];
    // Read after the wait, so changes made meanwhile still count. The test's own answer goes
    // before a refusal, and either one skips the handler, which leaves links and grants unused.
    const ownAnswer = behaviour.answers[step];
    if (ownAnswer) return ownAnswer(exchange.response);
    const status = behaviour.refusals[step];
    return status ? refuse(exchange.response, status, 'RefusedError') : handlers[step](exchange);
  }

  function authorize({ response, url }: Exchange): void {
    // Without a valid `redirect_uri` this throws, and `listen` cuts the connection.
    const back = new URL(url.searchParams.get('redirect_uri') ?? '');
    const code = randomUUID();
    grants.set(code, '');
    back.searchParams.set('state', url.searchParams.get('state') ?? '');
    if (behaviour.deniesSignIn) back.searchParams.set('error', 'access_denied');
    else back.searchParams.set('code', code);
    response.writeHead(302, { location: back.href }).end();
  }

  // Sign-in and token requests come before the token check, since their sender may have no access
  // token yet. Requests turned away here with 401, 403 or 404 do not reach `run` and so are
  // missing from `steps`; the same goes for the redirect of a download.
  const apiHost = await listen((exchange) => {
    const { request, response, url, path } = exchange;
    if (url.pathname === '/authorize') return authorize(exchange);
    if (url.pathname === '/token') return run('token', exchange);
    if (!hasToken(request)) return refuse(response, 401, 'UnauthorizedError');
    if (url.pathname === '/downloader') {
      // Swaps the used link for a new one to the same path. A link used twice still gets a
      // redirect, but to a link that ends in a 404.
      return response.writeHead(302, { location: newLink(`${storageHost.url}/bytes`, takeLink(url)) }).end();
    }
    if (behaviour.appFolderOnly && path.startsWith('disk:')) return refuse(response, 403, 'ForbiddenError');
    const step = API_STEPS[`${request.method} ${url.pathname}`];
    return step ? run(step, exchange) : refuse(response, 404, 'NotFoundError');
  });

  // The handlers above name this server before it exists. That works because the addresses are
  // handed out only once both servers listen.
  const storageHost = await listen((exchange) => {
    // A client that sends its token along after the redirect, or with an upload, fails here.
    if (exchange.request.headers.authorization) return refuse(exchange.response, 400, 'BadRequestError');
    return run(exchange.request.method === 'PUT' ? 'put' : 'get', exchange);
  });

  return {
    settings: { cloudDiskApiUrl: `${apiHost.url}/v1/disk`, cloudDiskOAuthUrl: apiHost.url },
    behaviour,
    /** The requests so far. */
    steps,
    /** The access tokens that count. */
    tokens,
    /** The whole paths of the stored files. */
    paths: () => [...files.keys()],
    // Gives all bytes that arrived, whatever `losesBytes` says and even before the file is
    // visible. An unknown path throws.
    read: (path: string) => readFileSync(files.get(path)?.location ?? ''),
    async close(): Promise<void> {
      await Promise.all([apiHost.close(), storageHost.close()]);
      rmSync(storage, { recursive: true, force: true });
    },
  };
}

export type FakeCloudDisk = Awaited<ReturnType<typeof startFakeCloudDisk>>;

/**
 * The method matters: the same path means "folder" with PUT, "confirm" with GET and "delete" with
 * DELETE. The prefix has to match `cloudDiskApiUrl` in the settings.
 */
const API_STEPS: Record<string, DiskStep> = {
  'GET /v1/disk': 'quota',
  'PUT /v1/disk/resources': 'folder',
  'GET /v1/disk/resources': 'confirm',
  'DELETE /v1/disk/resources': 'delete',
  'GET /v1/disk/resources/upload': 'upload',
  'GET /v1/disk/resources/download': 'download',
};

async function listen(handle: (exchange: Exchange) => unknown) {
  const server = createServer(async (request, response) => {
    const url = new URL(request.url ?? '', 'http://localhost');
    try {
      // Awaited inside the `try`, so that a handler's later failure also lands in the `catch`.
      await handle({ request, response, url, path: url.searchParams.get('path') ?? '' });
    } catch {
      // The other side has hung up in the middle of a transfer.
      response.destroy();
    }
  });
  // Port 0 lets the system choose a free one, which `address()` knows only once the server
  // listens.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    async close(): Promise<void> {
      server.close().closeAllConnections();
      await once(server, 'close');
    },
  };
}

function answer(response: ServerResponse, status: number, body: object): void {
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
}

function refuse(response: ServerResponse, status: number, error: string): void {
  answer(response, status, { error, message: 'Запрос отклонён.' });
}
