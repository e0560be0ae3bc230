/*
 * Runs saveFile as it behaves inside the native shell, with mocked plugins in place of the device.
 * The cases follow a save through its pieces, an empty file, a failure halfway, and the fallback
 * to a single write.
 */
import { afterEach, expect, it, vi } from 'vitest';

afterEach(() => {
  vi.unstubAllGlobals();
});

async function saveInShell(plugins: Record<string, object>, file: Blob, name: string): Promise<string> {
  // Whether there is a shell is a plain value that saveFile imports, so the modules have to be
  // loaded anew after the global is set.
  vi.resetModules();
  vi.stubGlobal('qelShell', { platform: 'android', plugins });
  const { saveFile } = await import('./saveFile');
  // As an address, the file also passes through fetchFile. It must stay valid until the save has
  // ended, hence the finally.
  const url = URL.createObjectURL(file);
  return saveFile(url, name).finally(() => URL.revokeObjectURL(url));
}

function mediaSaver() {
  const chunks: string[] = [];
  return {
    chunks,
    beginMediaSave: vi.fn(async () => ({ saveId: 's', path: 'Загрузки/begun' })),
    appendMediaChunk: vi.fn(async ({ chunkBase64 }: { chunkBase64: string }) => void chunks.push(chunkBase64)),
    finishMediaSave: vi.fn(async (): Promise<{ path?: string }> => ({})),
  };
}

it('hands a file to the shell piece by piece, byte for byte', async () => {
  // Two full pieces of 512 KiB and one of 5 bytes make the three expected below. The values wrap
  // at 256, so the 38th byte is 259 - 256 = 3.
  const bytes = new Uint8Array(1024 * 1024 + 5).map((_, index) => index * 7);
  const saver = mediaSaver();
  const said = await saveInShell(
    { QelCall: saver },
    new Blob([bytes], { type: 'image/png' }),
    '12/05 \u202e10:30?.png',
  );

  // finishMediaSave names no path here, so the one from beginMediaSave is shown.
  expect(said).toBe('Сохранено: Загрузки/begun');
  expect(saver.beginMediaSave).toHaveBeenCalledWith({ fileName: '12_05 10_30_.png', mimeType: 'image/png' });
  expect(saver.chunks).toHaveLength(3);
  expect(Buffer.concat(saver.chunks.map((chunk) => Buffer.from(chunk, 'base64'))).equals(bytes)).toBe(true);
});

it('saves an empty file without any piece', async () => {
  const saver = mediaSaver();
  await saveInShell({ QelCall: saver }, new Blob([]), '');
  expect(saver.beginMediaSave).toHaveBeenCalledWith({ fileName: 'file', mimeType: 'application/octet-stream' });
  expect(saver.appendMediaChunk).not.toHaveBeenCalled();
  expect(saver.finishMediaSave).toHaveBeenCalledWith({ saveId: 's' });
});

it('leaves no half of a file behind', async () => {
  const saver = mediaSaver();
  // The save has begun by then, so it has to be closed with abort before the error reaches the
  // caller.
  saver.appendMediaChunk.mockRejectedValue(new Error('disk full'));
  await expect(saveInShell({ QelCall: saver }, new Blob(['abc']), 'a')).rejects.toThrow('disk full');
  expect(saver.finishMediaSave).toHaveBeenCalledWith({ saveId: 's', abort: true });
});

// In the first case the methods are found missing before any call; in the second the first call is
// rejected, so there is no save to abort.
it.each([
  ['lacks the methods', {}],
  ['says so', { ...mediaSaver(), beginMediaSave: () => Promise.reject({ code: 'UNIMPLEMENTED' }) }],
])('writes the file in one piece when the shell %s', async (_, plugin) => {
  // The first folder refuses and the second accepts, which is why two writes with the same data
  // are expected.
  const writeFile = vi.fn().mockRejectedValueOnce(new Error('forbidden')).mockResolvedValue({});
  const said = await saveInShell({ QelCall: plugin, Filesystem: { writeFile } }, new Blob(['abc']), 'a.txt');
  expect(said).toMatch(/^Сохранено в папку приложения: QEL\/\d+_a\.txt$/);
  expect(writeFile.mock.calls.map(([file]) => [file.directory, file.data])).toEqual([
    ['DOCUMENTS', 'YWJj'],
    ['EXTERNAL', 'YWJj'],
  ]);
});
