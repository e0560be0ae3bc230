/*
 * Saves a file through the browser's downloads or, inside the native shell, through its plugins.
 * In the browser a blob or data address goes straight to a download link, while any other address
 * is fetched first. The shell takes the file in base64 pieces: begin gives a saveId, the appends
 * and the finish carry it, in that order. A shell without these methods gets the whole file in one
 * write.
 */
import { toBase64 } from '../../../protocol/crypto/encoding';
import { readFileName } from '../../../protocol/untrusted';
import { Failure } from '../failure';
import { callShell, getCallPlugin, isNative, type ShellPlugin, shellPlugin } from '../native/shell';
import { fetchFile } from './fetchFile';

/**
 * No multiple of 3, so the base64 of a full piece doesn't end on a whole group: the pieces have to
 * be decoded one by one, not joined as text.
 */
export const MEDIA_SAVE_CHUNK_BYTES = 512 * 1024;

interface MediaSaver {
  beginMediaSave(file: { fileName: string; mimeType: string }): Promise<{ saveId: string; path?: string }>;
  appendMediaChunk(chunk: { saveId: string; chunkBase64: string }): Promise<void>;
  finishMediaSave(save: { saveId: string; abort?: boolean }): Promise<{ path?: string } | undefined>;
}

interface Filesystem {
  writeFile(file: {
    path: string;
    data: string;
    directory: 'DOCUMENTS' | 'EXTERNAL';
    recursive: boolean;
  }): Promise<unknown>;
}

/**
 * Puts a file, or what lies at an address, on the device and says where it went. It never opens: a received file must
 * not run as a page.
 */
export async function saveFile(source: Blob | string, fileName: string): Promise<string> {
  // Slashes must go, since the name becomes part of a path in writeWholeFile: 12/05.png turns into
  // 12_05.png.
  const name = (readFileName(fileName) || 'file').replace(/[\\/:*?"<>|]/g, '_');
  if (!isNative && typeof source === 'string' && /^(blob|data):/.test(source)) {
    download(source, name);
  } else {
    // A link to another origin would open instead, and a link to the server would go without the token.
    const file = typeof source === 'string' ? await fetchFile(fetch, source, { fileName }) : source;
    if (isNative) return saveInShell(file, name);
    triggerBlobSave(file, name);
  }
  return 'Загрузка начата';
}

/** Hands a file to the browser's downloads. */
export function triggerBlobSave(file: Blob, fileName: string): void {
  const url = URL.createObjectURL(file);
  download(url, fileName);
  // The browser may still be reading from the address after the click, so it is released a minute
  // later.
  setTimeout(() => URL.revokeObjectURL(url), 60_000);
}

function download(url: string, name: string): void {
  const link = document.createElement('a');
  link.href = url;
  link.download = name;
  link.click();
}

async function saveInShell(file: Blob, name: string): Promise<string> {
  const saver = getCallPlugin<MediaSaver>();
  if (!isComplete(saver)) return writeWholeFile(file, name);

  let saveId: string | null = null;
  try {
    const begun = await saver.beginMediaSave({ fileName: name, mimeType: file.type || 'application/octet-stream' });
    saveId = begun.saveId;
    // Each piece is awaited before the next is read, which keeps their order and holds one piece
    // at a time as base64. An empty file skips the loop and is only begun and finished.
    for (let start = 0; start < file.size; start += MEDIA_SAVE_CHUNK_BYTES) {
      const chunk = await readBase64(file.slice(start, start + MEDIA_SAVE_CHUNK_BYTES));
      await saver.appendMediaChunk({ saveId, chunkBase64: chunk });
    }
    const finished = await saver.finishMediaSave({ saveId });
    return `Сохранено: ${finished?.path || begun.path || `Загрузки/QEL/${name}`}`;
  } catch (error) {
    const openSave = saveId;
    // Without a saveId nothing was begun and nothing needs closing. The abort comes before the
    // fallback, so that no half-written save stays open beside the whole file.
    if (openSave) await callShell(() => saver.finishMediaSave({ saveId: openSave, abort: true }));
    // Only a missing method leads to the single write; a full disk, for example, is reported to
    // the caller.
    if (!isMissingMethod(error)) throw error;
    return writeWholeFile(file, name);
  }
}

function isComplete(plugin: ShellPlugin<MediaSaver> | null): plugin is ShellPlugin<MediaSaver> & MediaSaver {
  return Boolean(plugin?.beginMediaSave && plugin.appendMediaChunk && plugin.finishMediaSave);
}

function isMissingMethod(error: unknown): boolean {
  // A shell may reject with a plain object or with nothing at all, so neither an Error nor a
  // message is taken for granted.
  const { code, message } = (error ?? {}) as { code?: unknown; message?: unknown };
  return code === 'UNIMPLEMENTED' || /unimplemented|not implemented/i.test(String(message));
}

/** For older shells, which take a file only in one piece. */
async function writeWholeFile(file: Blob, name: string): Promise<string> {
  const filesystem = shellPlugin<Filesystem>('Filesystem');
  if (!filesystem?.writeFile) throw new Failure('Это приложение не умеет сохранять файлы. Обновите его.');

  // The time in front keeps two files of the same name apart. Here the whole file is held in
  // memory as base64.
  const entry = { path: `QEL/${Date.now()}_${name}`, data: await readBase64(file), recursive: true };
  try {
    await filesystem.writeFile({ ...entry, directory: 'DOCUMENTS' });
    return `Сохранено: Документы/${entry.path}`;
  } catch {
    // Any failure of the first folder leads here; if this write fails too, its error goes to the
    // caller.
    await filesystem.writeFile({ ...entry, directory: 'EXTERNAL' });
    return `Сохранено в папку приложения: ${entry.path}`;
  }
}

async function readBase64(part: Blob): Promise<string> {
  return toBase64(new Uint8Array(await part.arrayBuffer()));
}
