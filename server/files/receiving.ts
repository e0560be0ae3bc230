import { createReadStream, createWriteStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { finished } from 'node:stream/promises';
import type { Multipart } from '@fastify/multipart';
import type { FastifyRequest } from 'fastify';
import type { Server } from '../base/context';
import { badRequest, bodyTooLarge, Refusal } from '../base/refusal';
import { newFileName, uploadFolder } from './files';

export interface ReceivedFile {
  /** In the upload folder, where it is still nobody's. */
  name: string;
  /** What the sender calls it. */
  originalName: string;
  size: number;
}

/** Fields are held in memory. No form of a client has more than four parts. */
const FORM_LIMITS = { files: 4, fields: 8, parts: 12, fieldSize: 1024, headerPairs: 16 };

/** Files of a form, by field, straight to disk; its other fields go into `texts`. */
export async function receiveForm(
  server: Server,
  request: FastifyRequest,
  fields: string[],
  longest: number,
  tooLong: Refusal,
  texts?: Map<string, unknown>,
): Promise<Map<string, ReceivedFile>> {
  if (!request.isMultipart()) throw badRequest();
  const received = new Map<string, ReceivedFile>();
  try {
    const limits = { ...FORM_LIMITS, fileSize: longest };
    for await (const part of partsOf(request, { limits, throwFileSizeLimit: false } as object)) {
      if (part.type !== 'file') {
        if (part.valueTruncated) throw bodyTooLarge();
        texts?.set(part.fieldname, part.value);
        continue;
      }
      if (!fields.includes(part.fieldname) || received.has(part.fieldname)) {
        part.file.resume();
        continue;
      }
      const file = { name: newFileName(), originalName: part.filename ?? '', size: 0 };
      received.set(part.fieldname, file);
      file.size = await store(part.file, join(uploadFolder(server.settings), file.name));
      if (part.file.truncated) throw tooLong;
    }
    return received;
  } catch (error) {
    await discard(server, received);
    throw isMalformedForm(error) ? badRequest() : error;
  }
}

/**
 * The parts of a form. What breaks off before somebody listens is never reported, and would be awaited for ever: the
 * request while it waits for its turn, a file while its form waits or an earlier file is written.
 */
export async function* partsOf(
  request: FastifyRequest,
  options: Parameters<FastifyRequest['parts']>[0],
): AsyncGenerator<Multipart> {
  if (request.raw.destroyed) throw badRequest();
  for await (const part of request.parts(options)) {
    if (part.type === 'file' && part.file.destroyed) throw badRequest();
    yield part;
  }
}

/** The form's parser throws plain errors. Trouble with the disk names its system call; a limit has its status. */
function isMalformedForm(error: unknown): boolean {
  return error instanceof Error && !(error instanceof Refusal || 'syscall' in error || 'statusCode' in error);
}

export async function discard({ settings }: Server, received: Map<string, ReceivedFile>): Promise<void> {
  for (const { name } of received.values()) await rm(join(uploadFolder(settings), name), { force: true });
}

/** Writing less often is several times faster, and still needs little memory. */
const WRITE_BYTES = 1024 * 1024;

/**
 * Writes a stream into a file and onto the disk, from a position on where one is given. Gives the number of bytes.
 * A failure leaves the stream alone: with a request's own its connection would end too, and the refusal never arrive.
 */
export async function store(source: Readable, path: string, start?: number, longest = Infinity): Promise<number> {
  const position = start === undefined ? {} : { flags: 'r+', start };
  const file = createWriteStream(path, { ...position, highWaterMark: WRITE_BYTES, flush: true });
  let size = 0;
  source.on('data', (piece: Buffer) => {
    size += piece.length;
    if (size > longest) file.destroy(bodyTooLarge());
  });
  finished(source).catch((error) => file.destroy(error));
  await finished(source.pipe(file));
  return size;
}

/** Whoever judges an upload by its bytes reads only its start: the rest may be endless, or made to take long. */
export function readFileStart(path: string, length: number): Promise<Buffer> {
  return buffer(createReadStream(path, { end: length - 1 }));
}
