/*
 * Serves a file that has moved to the cloud disk, with the status codes and range headers of a
 * local download. The connection and the range are checked first, so a request that can't succeed
 * costs no download.
 */
import { Readable } from 'node:stream';
import type { FastifyReply, FastifyRequest } from 'fastify';
import { Refusal } from '../base/refusal';
import { contentRange, readRange } from './byteRange';
import type { MovedFile } from './cloudFiles';
import type { Disk } from './Disk';

const unavailable = () => new Refusal(503, 'Файл сейчас недоступен: облачное хранилище не подключено');

/** Answers as for a local file, with the bytes streamed through from the disk. */
export async function sendMovedFile(
  disk: Disk,
  { path, size }: MovedFile,
  request: FastifyRequest,
  reply: FastifyReply,
): Promise<FastifyReply> {
  if (!disk.settings.connected) throw unavailable();
  const asked = readRange(request.headers.range, size);
  if (asked === 'unsatisfiable') {
    reply.header('content-range', `bytes */${size}`);
    throw new Refusal(416, 'Неверный запрос');
  }
  // Both ends are inclusive. An empty file gives 0 to -1, and so a content-length of 0.
  const range = asked ?? { start: 0, end: size - 1 };

  async function download(): Promise<Readable> {
    const readerLeft = new AbortController();
    // Without this the download would go on for a reader who has gone.
    reply.raw.once('close', () => readerLeft.abort());
    try {
      return await disk.download(path, size, range, readerLeft.signal);
    } catch (error) {
      // The token may have been refused just now.
      throw readerLeft.signal.aborted || disk.settings.connected ? error : unavailable();
    }
  }

  // HEAD and empty files need no bytes from the disk, but still get the headers below.
  const body = request.method === 'HEAD' || size === 0 ? Readable.from([]) : await download();
  if (asked) reply.code(206).header('content-range', contentRange(range, size));
  return reply.headers({ 'accept-ranges': 'bytes', 'content-length': range.end - range.start + 1 }).send(body);
}
