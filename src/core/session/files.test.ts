/*
 * Drives the file store through a real session whose download function and object URLs are
 * replaced. Each requested download waits in `downloads` until a test finishes or fails it, so the
 * tests decide what is in flight at any moment. Addresses are numbered in the order they are made,
 * which lets `revoked` tell which file was dropped. The setup builds all of this anew before each
 * test, so numbering starts again at `blob:1`.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { deriveGroupRoomKey } from '../../../protocol/crypto/derive';
import { decryptString, encryptString } from '../../../protocol/crypto/texts';
import type { Message } from '../../../protocol/records';
import { createAbortError, Failure } from '../failure';
import type { DownloadRequest } from '../transfer/transfer';
import { createSession } from './assembly/createSession';
import { compact } from './layoutPolicy';
import type { Session } from './session';
import { createQuietPlace } from './testing/quietPlace';
import { anna, makeMessage, makeRoom } from './testing/testRecords';

interface Running extends DownloadRequest {
  finish(text: string): void;
  fail(error: Error): void;
}

let downloads: Running[];
let revoked: string[];
/**
 * Read when a download finishes, not when it begins, so a test may change it between two files.
 */
let sizeOfFiles: number;
let session: Session;

beforeEach(async () => {
  downloads = [];
  revoked = [];
  sizeOfFiles = 7;
  let made = 0;
  const place = await createQuietPlace(anna);
  // The room is at epoch 3 while the messages below are of epoch 2, so taking the room's current
  // key instead of the message's would show.
  await place.knowSecrets({ 'group:2': 'an earlier secret', 'group:3': 'the newest secret' });
  place.answers.set('/api/rooms', () => ({ rooms: [makeRoom('group', { keyEpoch: 3 })] }));
  place.environment.objectUrls = { create: () => `blob:${++made}`, revoke: (url) => revoked.push(url) };
  place.environment.transfer.downloadAndDecryptFile = (request) =>
    new Promise<Blob>((resolve, fail) => {
      const cancel = () => fail(new Failure('Загрузка отменена'));
      request.signal?.addEventListener('abort', cancel);
      const finish = (text: string) => {
        request.signal?.removeEventListener('abort', cancel);
        // An own `size` property hides the real one, so a file can weigh gigabytes in the cache
        // without taking up memory.
        resolve(Object.defineProperty(new Blob([text]), 'size', { value: sizeOfFiles }));
      };
      // The copy still shares the `getMaxBytes` function, so asking it later counts callers who
      // joined after the start.
      downloads.push({ ...request, finish, fail });
    });
  session = createSession(place.environment, compact);
  await session.start();
  // A download needs the room's record to find its key; without it, opening fails before anything
  // gets into `downloads`.
  await expect.poll(() => session.store.getState().roomsPhase).toBe('ready');
});
afterEach(() => session.dispose());

const message = (fields: Partial<Message> = {}) =>
  makeMessage('m1', { keyEpoch: 2, type: 'file', fileUrl: '/uploads/a', fileName: 'a.png', ...fields });

/** Until this many downloads have begun. */
const begun = (count: number) => expect.poll(() => downloads, { interval: 1 }).toHaveLength(count);

/**
 * For paths that aren't open or cached yet: a cached one starts no download, and the wait for one
 * more would time out.
 */
async function open(fields: Partial<Message> = {}, content = 'content') {
  const before = downloads.length;
  const opening = session.openFile(message(fields));
  await begun(before + 1);
  downloads.at(-1)?.finish(content);
  return opening;
}

describe('a file of a message', () => {
  it('is downloaded once for everybody who wants it, with the key of its own epoch', async () => {
    const seen: number[][] = [[], []];
    const opening = seen.map((values) =>
      session.openFile(message(), { onProgress: (percent) => values.push(percent) }),
    );
    await begun(1);
    expect(downloads[0]).toMatchObject({ url: '/uploads/a', mimeType: 'image/png' });
    // Keys can't be compared directly, so a text sealed with the epoch 2 key has to open with the
    // one that was handed over.
    const sealed = await encryptString(await deriveGroupRoomKey('an earlier secret'), 'a frame');
    expect(await decryptString(downloads[0]?.roomKey ?? null, sealed)).toBe('a frame');
    downloads[0]?.onProgress?.(40);
    downloads[0]?.finish('content');
    const [one, other] = await Promise.all(opening);
    expect([one?.url, other?.url, seen]).toEqual(['blob:1', 'blob:1', [[40], [40]]]);
    expect(await one?.blob?.text()).toBe('content');
  });

  // The failed download leaves the list of running ones, so the second call starts afresh. It gets
  // `blob:1` because the failure never made an address.
  it('is tried again after a failure', async () => {
    const opening = session.openFile(message());
    await begun(1);
    downloads[0]?.fail(new Failure('Файл повреждён или загружен не полностью'));
    await expect(opening).rejects.toThrow('Файл повреждён');
    expect((await open()).url).toBe('blob:1');
  });

  it.each<[string, Partial<Message>, string]>([
    ['declared', { fileMime: 'audio/webm;codecs=opus' }, 'audio/webm'],
    ['voice note', { type: 'voice', fileName: '' }, 'audio/webm'],
    ['round video', { type: 'video_note', fileName: '', fileMime: 'application/octet-stream' }, 'video/mp4'],
    ['animated sticker', { fileName: 'Hello.TGS', fileMime: 'application/octet-stream' }, 'application/x-tgsticker'],
    ['by its name', { fileName: 'film.MOV', fileMime: '🔒 [Зашифрованное сообщение]' }, 'video/quicktime'],
  ])('gets a type that players understand: %s', async (_, fields, mimeType) => {
    await open(fields);
    expect(downloads[0]?.mimeType).toBe(mimeType);
  });

  const drawing = { fileName: 'a.svg', fileMime: 'image/svg+xml' };
  const showing = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`;

  // A "data:" document has an origin of its own, whereas an object URL carries that of the page
  // that made it.
  it('has no address that could run as this app when it is a drawing', async () => {
    expect((await open(drawing, showing('<path d="M0 0h9"/>'))).url).toMatch(/^data:image\/svg\+xml[;,]/);
  });

  it('is no picture when the drawing is large enough to freeze the page, or could unfold', async () => {
    expect((await open(drawing, showing('<use href="#a"/>'))).url).toBe('blob:1');
    sizeOfFiles = 20 * 1024 * 1024;
    // Another path, since the first drawing is still held and would come from the cache. Its
    // content is harmless, so size alone decides here.
    expect((await open({ ...drawing, fileUrl: '/uploads/b' }, showing('<path/>'))).url).toBe('blob:2');
  });

  it('loads within its limit until somebody asks for it', async () => {
    void session.openFile(message(), { maxBytes: 100 });
    await begun(1);
    expect(downloads[0]?.getMaxBytes?.()).toBe(100);
    // The new caller joins before `openFile` first waits, so the limit has risen by the next line:
    // the higher of 100 and infinity.
    void session.openFile(message());
    expect(downloads[0]?.getMaxBytes?.()).toBe(Number.POSITIVE_INFINITY);
  });

  it('is used as it is when it never was encrypted', async () => {
    expect(session.openCachedFile(message({ fileUrl: '/media/film.mp4' }))?.url).toBe('http://server/media/film.mp4');
  });
});

describe('the addresses of opened files', () => {
  it('outlive any number of other files while somebody holds them', async () => {
    const held = await open({ fileUrl: '/uploads/held' });
    // The held file is `blob:1`, and these are `blob:2` to `blob:82`. With room for 80 free files,
    // the 81st release pushes out the oldest, `blob:2`.
    for (let index = 0; index < 81; index += 1) (await open({ fileUrl: `/uploads/${index}` })).release();
    expect(revoked).toEqual(['blob:2']);

    session.openCachedFile(message({ fileUrl: '/uploads/1' }))?.release();
    held.release();
    // A second release of the same lease does nothing.
    held.release();
    // The one that was looked at again stays; the next oldest goes.
    expect(revoked).toEqual(['blob:2', 'blob:4']);
    expect(session.openCachedFile(message({ fileUrl: '/uploads/held' }))?.url).toBe('blob:1');
  });

  // Two files of 600 MiB exceed the limit of 1 GiB, so each new one pushes out the one before. The
  // film of 5 GiB is too large even alone, yet `blob:4` isn't revoked.
  it('make room when the files are large, but the newest one stays', async () => {
    sizeOfFiles = 600 * 1024 * 1024;
    for (const name of 'abc') (await open({ fileUrl: `/uploads/${name}` })).release();
    sizeOfFiles = 5 * 1024 ** 3;
    (await open({ fileUrl: '/uploads/film' })).release();
    expect(revoked).toEqual(['blob:1', 'blob:2', 'blob:3']);
  });

  it('all end with the session, and so do running downloads', async () => {
    await open();
    const outcomes = ['/uploads/b', '/uploads/c'].map((fileUrl) =>
      session.openFile(message({ fileUrl })).catch((error) => error.message),
    );
    await begun(3);
    // One has all its bytes at that very moment.
    downloads.at(-1)?.finish('content');
    // Must follow `finish` without an await: the last download then has its bytes but no address
    // yet, and ends with the abort error. The other is cancelled while loading. Only `blob:1` had
    // an address, and its open lease doesn't save it.
    session.logout();
    expect(await Promise.all(outcomes)).toEqual(['Загрузка отменена', createAbortError().message]);
    expect(revoked).toEqual(['blob:1']);
    expect(session.openCachedFile(message())).toBeNull();
  });
});
