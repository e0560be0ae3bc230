/*
 * Answers bot requests over HTTP from a record of sticker sets kept in memory. A request first has
 * its token checked, then goes by the rest of its path to a helper. A client walks from a set's
 * name to file ids, from a file id to a path, and from that path to the bytes. The record is read
 * anew for each request, so sets added between requests count.
 */
import { once } from 'node:events';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

export interface FakeSticker {
  /** Without bytes, the service names no path for the file. */
  bytes?: Uint8Array;
  emoji?: string;
  /** The download waits for this. */
  heldUntil?: Promise<unknown>;
  /** Statuses with which the first requests for this file are refused, one each. */
  refusals?: number[];
}

export interface FakeStickerSet {
  title: string;
  stickers: FakeSticker[];
}

export const BOT_TOKEN = '1234567:secret-of-the_test-bot';

/**
 * A stand-in for Telegram's Bot API on loopback. Start the server with `botApiUrl: api.url`, and with
 * `botToken: BOT_TOKEN` if it should have a bot of its own. `sets`, by short name, may be filled later.
 */
export async function startFakeBotApi(sets: Record<string, FakeStickerSet> = {}) {
  // Takes apart the ids that `sendSet` makes: "cats-2" is the third sticker of the set "cats". A
  // set's name must therefore contain no hyphen.
  const findSticker = (fileId: string) => {
    const [name = '', index] = fileId.split('-');
    return sets[name]?.stickers[Number(index)];
  };

  const server = createServer(async (request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '', 'http://localhost');
    // "/file/bot<token>/stickers/cats-2" gives a set `isFile` and the rest "stickers/cats-2";
    // "/bot<token>/getMe" leaves `isFile` undefined. A path of another shape leaves `token`
    // undefined too, and so ends in the 401.
    const [, isFile, token, rest = ''] = /^(\/file)?\/bot([^/]*)\/(.*)$/.exec(pathname) ?? [];
    if (token !== BOT_TOKEN) return refuse(response, 401, 'Unauthorized');
    if (isFile) return sendFile(response, findSticker(rest.replace('stickers/', '')));
    if (rest === 'getMe') return succeed(response, { username: 'stickers_bot', first_name: 'Stickers' });
    if (rest === 'getStickerSet') return sendSet(response, searchParams.get('name') ?? '');
    if (rest === 'getFile') return sendFilePath(response, searchParams.get('file_id') ?? '');
    refuse(response, 404, 'Not Found');
  });

  function sendSet(response: ServerResponse, name: string): void {
    // Without the own-property check, a name such as "constructor" would find something inherited.
    const set = Object.hasOwn(sets, name) ? sets[name] : undefined;
    const stickers = set?.stickers.map(({ emoji }, index) => ({ file_id: `${name}-${index}`, emoji }));
    if (set) succeed(response, { name, title: set.title, stickers });
    else refuse(response, 400, 'Bad Request: STICKERSET_INVALID');
  }

  function sendFilePath(response: ServerResponse, fileId: string): void {
    const sticker = findSticker(fileId);
    // `shift` uses up the test's own list: with [429, 500] the first two requests fail and the
    // third succeeds.
    const status = sticker ? sticker.refusals?.shift() : 400;
    if (status) refuse(response, status, 'Refused');
    else succeed(response, { file_id: fileId, file_path: sticker?.bytes && `stickers/${fileId}` });
  }

  await once(server.listen(0, '127.0.0.1'), 'listening');
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    sets,
    async close(): Promise<void> {
      // Open connections, such as a held download, would otherwise delay the "close" event.
      server.close().closeAllConnections();
      await once(server, 'close');
    },
  };
}

export type FakeBotApi = Awaited<ReturnType<typeof startFakeBotApi>>;

async function sendFile(response: ServerResponse, sticker: FakeSticker | undefined): Promise<void> {
  await sticker?.heldUntil;
  if (sticker?.bytes) response.writeHead(200, { 'content-type': 'application/octet-stream' }).end(sticker.bytes);
  else refuse(response, 404, 'Not Found');
}

function succeed(response: ServerResponse, result: object): void {
  response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify({ ok: true, result }));
}

function refuse(response: ServerResponse, status: number, description: string): void {
  const answer = {
    ok: false,
    error_code: status,
    description,
    parameters: status === 429 ? { retry_after: 1 } : undefined,
  };
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(answer));
}
