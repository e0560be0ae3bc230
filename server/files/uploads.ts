/*
 * Receives encrypted attachments, either in one form request or as a numbered run of chunks, and
 * registers the finished file through addFile. In the chunked path, init checks the announced
 * sizes and makes a row and an empty file, each PUT writes at the row's storedBytes, and complete
 * compares the counters with the announced totals before it gives out a link. Progress lives in
 * the database row, so an upload can go on after a restart; the map in memory only knows the
 * request now being written.
 */
import { randomUUID } from 'node:crypto';
import { open, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import type { FastifyRequest } from 'fastify';
import {
  CHUNKED_UPLOAD_THRESHOLD,
  MAX_NON_DEV_FILE_BYTES,
  QEL2_CHUNK_OVERHEAD,
  QEL2_CHUNK_PLAIN_SIZE,
  QEL2_HEADER_BYTES,
} from '../../protocol/limits';
import type { UploadResult } from '../../protocol/records';
import type { Caller, Server } from '../base/context';
import { Fields } from '../base/fields';
import { badRequest, isDiskFull, notFound, Refusal, tooLarge } from '../base/refusal';
import { isDeveloper } from '../people/users';
import { addFile, fileUrl, flushFolder, newFileName, uploadFolder } from './files';
import { discard, receiveForm, store } from './receiving';

/** Attachments arrive encrypted: their own names and types are in the messages. */
const ATTACHMENT = { fileName: 'encrypted.enc', fileMime: 'application/octet-stream' };
const MAX_SINGLE_BYTES = CHUNKED_UPLOAD_THRESHOLD + 64 * 1024;
/**
 * storedSize counts the header once per file, yet this limit leaves room for it in whichever chunk
 * carries it.
 */
const MAX_CHUNK_BYTES = QEL2_HEADER_BYTES + QEL2_CHUNK_PLAIN_SIZE + QEL2_CHUNK_OVERHEAD;
/**
 * Assumes full chunks, with a started one counted as whole. The call runs while the module loads,
 * which works because storedSize is a hoisted function declaration.
 */
const MAX_NON_DEV_STORED_BYTES = storedSize(
  MAX_NON_DEV_FILE_BYTES,
  Math.ceil(MAX_NON_DEV_FILE_BYTES / QEL2_CHUNK_PLAIN_SIZE),
);

type ChunkRoute = { Params: { uploadId: string; index: string } };

/**
 * storedChunks doubles as the index of the next chunk, and storedBytes as the offset in the file
 * where it goes.
 */
interface UploadRow {
  id: string;
  userId: string;
  fileName: string;
  encryptedSize: number;
  totalChunks: number;
  /** Chunks and bytes that are safely on disk. */
  storedChunks: number;
  storedBytes: number;
  isComplete: number;
}

export function uploads(server: Server): void {
  const { database, http, settings, now } = server;
  database.migrate('uploads', [
    `CREATE TABLE uploads (
       id TEXT PRIMARY KEY,
       userId TEXT NOT NULL,
       fileName TEXT NOT NULL,
       encryptedSize INTEGER NOT NULL,
       totalChunks INTEGER NOT NULL,
       storedChunks INTEGER NOT NULL DEFAULT 0,
       storedBytes INTEGER NOT NULL DEFAULT 0,
       isComplete INTEGER NOT NULL DEFAULT 0,
       changedAt INTEGER NOT NULL
     );`,
  ]);
  const pathOf = (fileName: string) => join(uploadFolder(settings), fileName);

  /** The chunk that each upload is writing just now. */
  const writing = new Map<string, { request: Pick<FastifyRequest, 'raw'>; done: Promise<unknown> }>();

  // Another person's upload and a missing one give the same answer, because the owner is part of
  // the query.
  function requireUpload(id: string, caller: Caller): UploadRow {
    const upload = database.get<UploadRow>('SELECT * FROM uploads WHERE id = ? AND userId = ?', id, caller.id);
    if (!upload) throw notFound('Загрузка не найдена. Отправьте файл ещё раз.');
    return upload;
  }

  function finish(fileName: string, fileSize: number, caller: Caller): UploadResult {
    const fileUrl = addFile(server, { name: fileName, ownerId: caller.id, mime: ATTACHMENT.fileMime, isOpen: 0 });
    return { fileUrl, fileSize, ...ATTACHMENT };
  }

  http.post('/api/upload', async (request) => {
    const form = await receiveForm(server, request, ['file'], MAX_SINGLE_BYTES, tooLarge('Слишком большой файл'));
    const file = form.get('file');
    if (!file) throw badRequest('Файл не получен');
    try {
      return finish(file.name, file.size, request.caller);
    } catch (error) {
      // The file has already been received when finish fails, so it must not stay behind without a
      // record.
      await discard(server, form);
      throw error;
    }
  });

  http.post('/api/upload/init', async ({ caller, body }) => {
    const wanted = new Fields(body);
    const fileSize = wanted.wholeNumber('fileSize');
    const encryptedSize = wanted.wholeNumber('encryptedSize');
    const totalChunks = wanted.wholeNumber('totalChunks');
    // There may be no more chunks than plain bytes. This also refuses an empty file: with fileSize
    // 0, a count of 0 fails the first test and a count of 1 the second.
    if (totalChunks === 0 || totalChunks > fileSize) throw badRequest();
    // Ties the two numbers that are stored to the plain size, which isn't. For 20 plain bytes in 2
    // chunks, an encrypted size of 100 passes only if the header and two overheads come to 80.
    if (encryptedSize !== storedSize(fileSize, totalChunks)) throw badRequest();
    // Each chunk takes room on the disk too, and the sender chooses their number.
    const isTooLarge = fileSize > MAX_NON_DEV_FILE_BYTES || encryptedSize > MAX_NON_DEV_STORED_BYTES;
    if (isTooLarge && !isDeveloper(server, caller)) {
      throw tooLarge('Для обычных пользователей максимальный размер файла — 5 ГБ');
    }
    const id = randomUUID();
    const fileName = newFileName();
    database.run(
      'INSERT INTO uploads (id, userId, fileName, encryptedSize, totalChunks, changedAt) VALUES (?, ?, ?, ?, ?, ?)',
      id,
      caller.id,
      fileName,
      encryptedSize,
      totalChunks,
      now(),
    );
    await writeFile(pathOf(fileName), '');
    flushFolder(uploadFolder(settings));
    return { uploadId: id };
  });

  async function receiveChunk(upload: UploadRow, request: FastifyRequest<ChunkRoute>): Promise<void> {
    // With 100 bytes announced and 60 stored, the next chunk may bring 40 at most.
    const longest = Math.min(MAX_CHUNK_BYTES, upload.encryptedSize - upload.storedBytes);
    if (!request.body) throw badRequest();
    // Without a content-length this compares NaN, which is never greater, and the limit passed to
    // store is what remains.
    if (Number(request.headers['content-length']) > longest) throw tooLarge('Слишком большой фрагмент');
    const size = await store(request.body as Readable, pathOf(upload.fileName), upload.storedBytes, longest);
    // The counters move only after the bytes are written, so a chunk that breaks off is repeated
    // at the same offset. If the row was deleted or has moved on meanwhile, the condition matches
    // nothing.
    const stored = database.run(
      `UPDATE uploads SET storedChunks = storedChunks + 1, storedBytes = storedBytes + ?, changedAt = ?
         WHERE id = ? AND storedChunks = ?`,
      size,
      now(),
      upload.id,
      upload.storedChunks,
    );
    if (!stored) throw notFound('Загрузка отменена');
  }

  /** A chunk that comes again while an earlier try still hangs on a dead connection takes its place. */
  async function endEarlierTry(uploadId: string): Promise<void> {
    const earlier = writing.get(uploadId);
    earlier?.request.raw.destroy();
    // Waits until the old write has ended, so that it can't mix with the new one. Its error
    // belongs to the earlier request.
    await earlier?.done.catch(() => {});
  }

  // Fastify keeps parser changes inside the registered scope, so the other routes still get parsed
  // bodies. Here the handler receives the raw stream.
  http.register(async (scope) => {
    scope.removeAllContentTypeParsers();
    scope.addContentTypeParser('*', (_request, body, done) => done(null, body));

    scope.put<ChunkRoute>('/api/upload/chunk/:uploadId/:index', async (request) => {
      try {
        await takeChunk(request);
        return {};
      } finally {
        // Also of a chunk that isn't needed: its answer comes after the last of it.
        request.raw.resume();
      }
    });
  });

  async function takeChunk(request: FastifyRequest<ChunkRoute>): Promise<void> {
    const { uploadId, index } = request.params;
    // Checks the owner before endEarlierTry, which would otherwise let anyone break off another
    // person's upload.
    requireUpload(uploadId, request.caller);
    await endEarlierTry(uploadId);
    // Reads the row again, because the earlier try may have stored its chunk during the wait.
    const upload = requireUpload(uploadId, request.caller);
    // With 3 chunks stored, index 2 is answered as done, 3 is written, and others get a 409 that
    // names 3.
    const expected = upload.storedChunks;
    // The answer to the last one was lost.
    if (expected > 0 && Number(index) === expected - 1) return;
    if (Number(index) !== expected || expected === upload.totalChunks) {
      throw new Refusal(409, 'Нарушен порядок чанков', { expectedChunkIndex: expected });
    }
    const done = receiveChunk(upload, request).catch(async (error) => {
      if (!isDiskFull(error)) throw error;
      // Until the whole file is gone nobody can write anything, and the database neither.
      await rm(pathOf(upload.fileName), { force: true });
      database.run('DELETE FROM uploads WHERE id = ?', upload.id);
      throw error;
    });
    writing.set(uploadId, { request, done });
    try {
      await done;
    } finally {
      // A later try may already have put its own entry here, and that one must stay.
      if (writing.get(uploadId)?.done === done) writing.delete(uploadId);
    }
  }

  http.post<{ Params: { uploadId: string } }>('/api/upload/complete/:uploadId', async ({ caller, params }) => {
    const upload = requireUpload(params.uploadId, caller);
    const { id, fileName, encryptedSize } = upload;
    // The count alone doesn't show that the chunks had their full length, so the bytes must match
    // too.
    if (upload.storedChunks !== upload.totalChunks || upload.storedBytes !== encryptedSize) {
      throw badRequest('Файл загружен не полностью');
    }
    if (!upload.isComplete) await cutTo(encryptedSize, pathOf(fileName));
    return database.transaction(() => {
      // Two requests can both get past the check above while the disk is busy. Only one of them
      // changes the row and registers the file; the other, like a repetition after a lost answer,
      // just gets the link.
      const isFirst = database.run('UPDATE uploads SET isComplete = 1 WHERE id = ? AND NOT isComplete', id) > 0;
      if (isFirst) return finish(fileName, encryptedSize, caller);
      return { fileUrl: fileUrl(fileName), fileSize: encryptedSize, ...ATTACHMENT };
    });
  });

  http.delete<{ Params: { uploadId: string } }>('/api/upload/:uploadId', async ({ caller, params }) => {
    const upload = requireUpload(params.uploadId, caller);
    if (upload.isComplete) return {};
    // The row goes first, so a chunk still being written finds nothing to update. The file is
    // removed only once that write has ended.
    database.run('DELETE FROM uploads WHERE id = ?', upload.id);
    await endEarlierTry(upload.id);
    await rm(pathOf(upload.fileName), { force: true });
    return {};
  });
}

/** An interrupted chunk may have written further than its repetition. */
async function cutTo(size: number, path: string): Promise<void> {
  // Mode r+ allows writing and keeps the contents, where w would empty the file.
  const file = await open(path, 'r+');
  try {
    await file.truncate(size);
    await file.sync();
  } finally {
    await file.close();
  }
}

function storedSize(plainSize: number, chunks: number): number {
  return plainSize + QEL2_HEADER_BYTES + QEL2_CHUNK_OVERHEAD * chunks;
}
