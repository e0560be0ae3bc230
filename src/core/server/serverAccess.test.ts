import { createServer, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { type ServerRefusal, Unreachable } from '../failure';
import { createMemoryStorage } from '../native/testing/memoryStorage';
import { wait } from '../tools/wait';
import { completeServerAddress, createServerAccess, findHomeServer } from './serverAccess';

const home = 'https://qel.example';
const opened: Server[] = [];

afterEach(() => {
  vi.useRealTimers();
  for (const server of opened.splice(0)) server.close();
});

/** A signed-in server access that writes down what leaves the device. */
function recorded({ status = 200, stored = {} }: { status?: number; stored?: Record<string, string> } = {}) {
  const sent: Request[] = [];
  const access = createServerAccess({
    storage: createMemoryStorage({ qel_auth_token: 'secret', ...stored }),
    homeUrl: home,
    fetch: async (target, init) => {
      sent.push(new Request(target, init));
      return Response.json({}, { status });
    },
  });
  return { access, sent };
}

/** An answer that comes piece by piece, until there is none. */
function accessToPieces(next: () => Promise<Uint8Array | string | undefined>) {
  const fetch: typeof globalThis.fetch = async (_, init) => {
    const body = new ReadableStream({
      start: (stream) => init?.signal?.addEventListener('abort', () => stream.error(new Error('aborted'))),
      async pull(stream) {
        const piece = await next();
        if (init?.signal?.aborted) return;
        if (piece) stream.enqueue(typeof piece === 'string' ? new TextEncoder().encode(piece) : piece);
        else stream.close();
      },
    });
    return new Response(body);
  };
  return createServerAccess({ storage: createMemoryStorage(), homeUrl: home, fetch });
}

async function listen(answer: RequestListener): Promise<string> {
  const server = createServer(answer);
  opened.push(server);
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

function accessTo(homeUrl: string) {
  return createServerAccess({ storage: createMemoryStorage({ qel_auth_token: 'secret' }), homeUrl, fetch });
}

describe('where a request goes, and with which token', () => {
  it.each([
    ['/api/rooms?limit=5', `${home}/api/rooms?limit=5`, 'Bearer secret'],
    ['/uploads/a.enc', `${home}/uploads/a.enc`, 'Bearer secret'],
    [`${home}/api/rooms`, `${home}/api/rooms`, 'Bearer secret'],
    ['/api/version?fresh=1', `${home}/api/version?fresh=1`, null],
    ['/api/auth/login', `${home}/api/auth/login`, null],
    ['/api/auth/login/again', `${home}/api/auth/login/again`, 'Bearer secret'],
    ['/api/healthy', `${home}/api/healthy`, 'Bearer secret'],
    ['https://elsewhere.example/api/rooms', 'https://elsewhere.example/api/rooms', null],
    [`${home}.elsewhere.example/api/rooms`, `${home}.elsewhere.example/api/rooms`, null],
  ])('%s', async (target, address, authorization) => {
    const { access, sent } = recorded();
    await access.fetch(target);
    expect(sent[0]?.url).toBe(address);
    expect(sent[0]?.headers.get('Authorization')).toBe(authorization);
  });

  it('adds the token to a request object without losing the rest of it', async () => {
    const { access, sent } = recorded();
    const headers = { 'X-Part': '3' };
    await access.fetch(new Request(`${home}/api/upload`, { method: 'PUT', body: 'bytes', headers }));
    const request = sent[0] as Request;
    expect([request.method, request.headers.get('X-Part'), request.headers.get('Authorization')]).toEqual([
      'PUT',
      '3',
      'Bearer secret',
    ]);
    expect(await request.text()).toBe('bytes');
  });

  it('uses a stored address without its blanks and slashes, and ignores one that is none', () => {
    expect(recorded({ stored: { qel_server_url: ' https://own.example/// ' } }).access.resolveUrl('api/rooms')).toBe(
      'https://own.example/api/rooms',
    );
    expect(recorded({ stored: { qel_server_url: 'own.exa' } }).access.getServerUrl()).toBe(home);
  });
});

describe('a refused token', () => {
  it('ends the session only while it is the stored one', async () => {
    const { access } = recorded({ status: 401 });
    const signOut = vi.fn();
    access.onUnauthorized(signOut);

    const late = access.fetch('/api/rooms');
    access.setAuthToken('of the next session');
    await late;
    expect(signOut).not.toHaveBeenCalled();

    await access.fetch('/api/rooms', { headers: { Authorization: 'Bearer somebody else' } });
    expect(signOut).not.toHaveBeenCalled();

    expect((await access.fetch('/api/rooms')).status).toBe(401);
    expect(signOut).toHaveBeenCalledOnce();
  });

  it.each([
    ['a report that names no token', undefined, 1],
    ['a report of another token', 'another', 0],
  ])('%s', (_, detail, times) => {
    const events = new EventTarget();
    const storage = createMemoryStorage({ qel_auth_token: 'secret' });
    const signOut = vi.fn();
    createServerAccess({ storage, homeUrl: home, fetch, events }).onUnauthorized(signOut);
    events.dispatchEvent(new CustomEvent('qel:unauthorized', { detail }));
    expect(signOut).toHaveBeenCalledTimes(times);
  });

  it('is no matter for a web page, whatever status that has', async () => {
    const storage = createMemoryStorage({ qel_auth_token: 'secret' });
    const page = async () => new Response('\n<html>Wi-Fi</html>', { status: 401 });
    const access = createServerAccess({ storage, homeUrl: home, fetch: page });
    const signOut = vi.fn();
    access.onUnauthorized(signOut);
    await expect(access.apiFetch('/api/rooms')).rejects.toBeInstanceOf(Unreachable);
    expect(signOut).not.toHaveBeenCalled();
  });
});

describe('apiFetch', () => {
  const noConnection = 'Нет связи с сервером. Проверьте адрес сервера и подключение к интернету.';

  it('sends and reads JSON', async () => {
    const access = accessTo(
      await listen(async (request, response) => {
        const parts: Buffer[] = [];
        for await (const part of request) parts.push(part);
        response.end(JSON.stringify({ method: request.method, body: Buffer.concat(parts).toString() }));
      }),
    );
    expect(await access.apiFetch('/api/rooms')).toEqual({ method: 'GET', body: '' });
    expect(await access.apiFetch('/api/rooms', { name: 'Ладога' })).toEqual({
      method: 'POST',
      body: '{"name":"Ладога"}',
    });
  });

  it.each<[string, RequestListener, string, number?]>([
    ['its own reason', (_, r) => r.writeHead(404).end('{"error":"Беседа не найдена"}'), 'Беседа не найдена', 404],
    [
      'an endless reason',
      (_, r) => r.writeHead(400).end(`{"error":"${'я'.repeat(9999)}"}`),
      `${'я'.repeat(400)}…`,
      400,
    ],
    ['no reason', (_, r) => r.writeHead(500).end('<h1>Oops</h1>'), 'Ошибка сервера (500)', 500],
    ['a web page instead of an answer', (_, r) => r.end('\n<!doctype html><h1>Wi-Fi</h1>'), noConnection],
    ['such a page that says 404', (_, r) => r.writeHead(404).end('<h1>Not found</h1>'), noConnection],
    ['nothing', (request) => request.socket.destroy(), noConnection],
    ['half an answer', (request, r) => r.write('{"rooms":[', () => request.socket.destroy()), noConnection],
  ])('fails with a sentence when the server gives %s', async (_, answer, message, status) => {
    const failure = await accessTo(await listen(answer))
      .apiFetch('/api/rooms')
      .catch((error) => error);
    expect(failure.message).toBe(message);
    expect((failure as ServerRefusal).status).toBe(status);
    expect(failure instanceof Unreachable).toBe(status === undefined);
  });

  it('gives up after 12 seconds', async () => {
    vi.useFakeTimers();
    const access = createServerAccess({
      storage: createMemoryStorage(),
      homeUrl: home,
      fetch: (_, init) =>
        new Promise((_, fail) => init?.signal?.addEventListener('abort', () => fail(new Error('aborted')))),
    });
    const answer = expect(access.apiFetch('/api/rooms')).rejects.toThrow('Таймаут соединения с сервером (12 сек)');
    await vi.advanceTimersByTimeAsync(12_000);
    await answer;
  });

  it.each([
    ['waits for an answer as long as it arrives', 2000, 120_000, { text: 'a'.repeat(19_989) }],
    [
      'gives up on a server that only drips',
      1,
      12_000,
      'Таймаут соединения с сервером (12 сек). Проверьте соединение.',
    ],
  ])('%s', async (_, pieceLength, ms, outcome) => {
    vi.useFakeTimers();
    // Whole pieces: what is left over would be too little to wait another time for the end.
    let text = `{"text":"${'a'.repeat(19_989)}"}`;
    const access = accessToPieces(async () => {
      await wait(9000);
      const piece = text.slice(0, pieceLength);
      text = text.slice(pieceLength);
      return piece;
    });
    const answer = access.apiFetch('/api/rooms').catch((error) => error.message);
    await vi.advanceTimersByTimeAsync(ms);
    expect(await answer).toEqual(outcome);
  });

  it('comes again when too many have asked at once, unless it would change something', async () => {
    let refusals = 2;
    const busy: RequestListener = (_, response) => {
      if (refusals-- > 0) response.writeHead(429, { 'Retry-After': 0.01 });
      response.end('{"error":"Слишком много"}');
    };
    const access = accessTo(await listen(busy));
    expect(await access.apiFetch('/api/rooms')).toEqual({ error: 'Слишком много' });
    refusals = 1;
    await expect(access.apiFetch('/api/rooms/create', {})).rejects.toMatchObject({ status: 429 });
  });

  it('takes no endless answer', async () => {
    const piece = ' '.repeat(1024 * 1024);
    const access = accessToPieces(async () => piece);
    await expect(access.apiFetch('/api/rooms')).rejects.toBeInstanceOf(Unreachable);
  });
});

describe('changing the server', () => {
  it.each([
    ['qel.example', 'https://qel.example'],
    [' https://qel.example/// ', 'https://qel.example'],
    ['qel.example:8443/?layout=mobile', 'https://qel.example:8443'],
    ['localhost:3000', 'http://localhost:3000'],
    ['127.0.0.1', 'http://127.0.0.1'],
    ['http://nas:3000', 'http://nas:3000'],
    ['localhost.example', 'https://localhost.example'],
    ['q', null],
    ['qel.', null],
    ['/api', null],
    ['qel example.com', null],
    ['ftp://qel.example', null],
    ['javascript:alert(1)', null],
    ['https://name:word@qel.example', null],
  ])('reads %j as %j', (text, address) => {
    if (address) expect(completeServerAddress(text)).toBe(address);
    else expect(() => completeServerAddress(text)).toThrow('Нужен полный адрес сервера, например https://qel.example');
  });

  it.each(['{"status":"healthy"}', 'OK', 'true', ''])(
    'accepts a server that answers %j, but no page',
    async (health) => {
      const asked: (string | undefined)[] = [];
      const messenger = await listen((request, response) => {
        asked.push(request.url, request.headers.authorization);
        response.end(health);
      });
      const somePage = await listen((_, response) => response.end('<h1>Welcome</h1>'));
      const access = accessTo(somePage);

      expect(await access.checkServerUrl(messenger)).toBe(messenger);
      expect(asked).toEqual(['/api/health', undefined]);

      access.setServerUrl(messenger);
      for (const text of [somePage, ' ']) {
        await expect(access.checkServerUrl(text)).rejects.toThrow(`По адресу ${somePage} не отвечает сервер QEL`);
      }
      await expect(accessTo('').checkServerUrl('')).rejects.toThrow('Нужен полный адрес сервера');
    },
  );

  it.each([
    [{ isInShell: false, protocol: 'https:', origin: 'https://own.example' }, 'https://own.example'],
    [{ isInShell: true, protocol: 'https:', origin: 'https://localhost' }, home],
    [{ isInShell: false, protocol: 'file:', origin: 'null' }, home],
  ])('starts %j at %s', (page, address) => {
    expect(findHomeServer(page, home)).toBe(address);
  });
});

describe('a request that is answered after its session has ended', () => {
  function holdRequest() {
    let answer = (_: Response | Promise<Response>) => {};
    const access = createServerAccess({
      storage: createMemoryStorage({ qel_auth_token: 'anna' }),
      homeUrl: 'http://server',
      fetch: () => new Promise((resolve) => (answer = resolve)),
    });
    access.onUnauthorized(() => access.setAuthToken(null));
    return { access, request: access.apiFetch('/api/friends'), answer };
  }
  const refuse = (status: number) => async () => Response.json({ error: 'Отказ' }, { status });

  it.each([
    ['401', 'boris', refuse(401)],
    ['401', null, refuse(401)],
    ['500', 'boris', refuse(500)],
    ['no answer', 'boris', () => Promise.reject(new TypeError('fetch failed'))],
    ['success', 'boris', async () => Response.json({ friends: [] })],
    ['success', null, async () => Response.json({ friends: [] })],
  ])('counts as cancelled: %s, with %s signed in', async (_, nextToken, respond) => {
    const { access, request, answer } = holdRequest();
    access.setAuthToken(nextToken);
    answer(respond());
    await expect(request).rejects.toMatchObject({ name: 'AbortError' });
  });

  it('still says why when its own refusal ended the session', async () => {
    const { request, answer } = holdRequest();
    answer(refuse(401)());
    await expect(request).rejects.toMatchObject({ message: 'Отказ', status: 401 });
  });
});

it('reads an answer whose pieces end in the middle of a letter', async () => {
  const pieces = [...new TextEncoder().encode('{"text":"Привет 👋"}')].map((byte) => Uint8Array.of(byte));
  const access = accessToPieces(async () => pieces.shift());
  expect(await access.apiFetch('/api/rooms')).toEqual({ text: 'Привет 👋' });
});
