import { beforeEach, describe, expect, it } from 'vitest';
import type { Message } from '../../../protocol/records';
import { createAbortError, Failure } from '../failure';
import type { DownloadRequest } from '../transfer/transfer';
import { createFileStore, type FileStore } from './files';
import type { SessionContext } from './sessionContext';

interface Running extends DownloadRequest {
  finish(text: string): void;
  fail(error: Error): void;
}

let downloads: Running[];
let revoked: string[];
let sizeOfFiles: number;
let files: FileStore;

beforeEach(() => {
  downloads = [];
  revoked = [];
  sizeOfFiles = 7;
  let made = 0;
  files = createFileStore({
    store: { getState: () => ({ rooms: [{ id: 'room', keyEpoch: 3 }] }) },
    keyring: { roomKey: async (_: unknown, keyEpoch: number) => ({ key: `key of epoch ${keyEpoch}` }) },
    environment: {
      server: { resolveUrl: (path: string) => `https://server${path}` },
      objectUrls: { create: () => `blob:${++made}`, revoke: (url: string) => revoked.push(url) },
      transfer: {
        downloadAndDecryptFile: (request: DownloadRequest) =>
          new Promise<Blob>((resolve, fail) => {
            const cancel = () => fail(new Failure('Загрузка отменена'));
            request.signal?.addEventListener('abort', cancel);
            const finish = (text: string) => {
              request.signal?.removeEventListener('abort', cancel);
              resolve(Object.defineProperty(new Blob([text]), 'size', { value: sizeOfFiles }));
            };
            downloads.push({ ...request, finish, fail });
          }),
      },
    },
  } as unknown as SessionContext);
});

const message = (fields: Partial<Message> = {}) =>
  ({
    roomId: 'room',
    keyEpoch: 2,
    type: 'file',
    fileUrl: '/uploads/a',
    fileName: 'a.png',
    fileMime: '',
    ...fields,
  }) as Message;

/** Until the download has begun. */
const begun = () => new Promise((resolve) => setTimeout(resolve));

async function open(fields: Partial<Message> = {}) {
  const opening = files.openFile(message(fields));
  await begun();
  downloads.at(-1)?.finish('content');
  return opening;
}

describe('a file of a message', () => {
  it('is downloaded once for everybody who wants it, with the key of its own epoch', async () => {
    const seen: number[][] = [[], []];
    const opening = seen.map((values) => files.openFile(message(), { onProgress: (percent) => values.push(percent) }));
    await begun();
    expect(downloads).toHaveLength(1);
    expect(downloads[0]).toMatchObject({ url: '/uploads/a', roomKey: 'key of epoch 2', mimeType: 'image/png' });
    downloads[0]?.onProgress?.(40);
    downloads[0]?.finish('content');
    const [one, other] = await Promise.all(opening);
    expect([one?.url, other?.url, seen]).toEqual(['blob:1', 'blob:1', [[40], [40]]]);
    expect(await one?.blob?.text()).toBe('content');
  });

  it('is tried again after a failure', async () => {
    const opening = files.openFile(message());
    await begun();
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

  it('has no address that could run as this app when it is a drawing', async () => {
    const { url } = await open({ fileName: 'a.svg', fileMime: 'image/svg+xml' });
    expect(url).toMatch(/^data:image\/svg\+xml[;,]/);
  });

  it('is no picture when the drawing is large enough to freeze the page', async () => {
    sizeOfFiles = 20 * 1024 * 1024;
    expect((await open({ fileName: 'a.svg', fileMime: 'image/svg+xml' })).url).toBe('blob:1');
  });

  it('loads within its limit until somebody asks for it', async () => {
    void files.openFile(message(), { maxBytes: 100 });
    await begun();
    expect(downloads[0]?.getMaxBytes?.()).toBe(100);
    void files.openFile(message());
    expect(downloads[0]?.getMaxBytes?.()).toBe(Number.POSITIVE_INFINITY);
  });

  it('is used as it is when it never was encrypted', async () => {
    expect(files.openCachedFile(message({ fileUrl: '/media/film.mp4' }))?.url).toBe('https://server/media/film.mp4');
  });
});

describe('the addresses of opened files', () => {
  it('outlive any number of other files while somebody holds them', async () => {
    const held = await open({ fileUrl: '/uploads/held' });
    for (let index = 0; index < 81; index += 1) (await open({ fileUrl: `/uploads/${index}` })).release();
    expect(revoked).toEqual(['blob:2']);

    files.openCachedFile(message({ fileUrl: '/uploads/1' }))?.release();
    held.release();
    held.release();
    // The one that was looked at again stays; the next oldest goes.
    expect(revoked).toEqual(['blob:2', 'blob:4']);
    expect(files.openCachedFile(message({ fileUrl: '/uploads/held' }))?.url).toBe('blob:1');
  });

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
      files.openFile(message({ fileUrl })).catch((error) => error.message),
    );
    await begun();
    // One has all its bytes at that very moment.
    downloads.at(-1)?.finish('content');
    files.reset();
    expect(await Promise.all(outcomes)).toEqual(['Загрузка отменена', createAbortError().message]);
    expect(revoked).toEqual(['blob:1']);
    expect(files.openCachedFile(message())).toBeNull();
  });
});
