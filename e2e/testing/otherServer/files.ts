/*
 * Holds uploaded bytes in memory and serves them back under a random address. A file in one piece
 * goes straight into the store; one in pieces is begun, filled piece by piece and completed, which
 * joins the pieces and stores them the same way.
 */
import { randomUUID } from 'node:crypto';
import multipart from '@fastify/multipart';
import { type Context, Refusal } from './context';

/** Attachments arrive encrypted, in one piece or in many. */
export function files(context: Context): void {
  const files = new Map<string, Buffer>();
  const uploads = new Map<string, Buffer[]>();

  function store(bytes: Buffer) {
    const fileUrl = `/uploads/${randomUUID()}.enc`;
    files.set(fileUrl, bytes);
    return { fileUrl };
  }

  function upload(id: string): Buffer[] {
    const pieces = uploads.get(id);
    if (!pieces) throw new Refusal(404, 'Загрузка не найдена');
    return pieces;
  }

  // With keyValues the plugin puts the file's content into the body as a Buffer, so the upload
  // route can store it directly.
  context.http.register(multipart, { attachFieldsToBody: 'keyValues', limits: { fileSize: 2 ** 23 } });
  context.http.addContentTypeParser(
    'application/octet-stream',
    { parseAs: 'buffer', bodyLimit: 2 ** 23 },
    (_, bytes, done) => done(null, bytes),
  );

  context.route<{ file: Buffer }>('POST /api/upload', ({ body }) => store(body.file));

  context.route('POST /api/upload/init', () => {
    const uploadId = randomUUID();
    uploads.set(uploadId, []);
    return { uploadId };
  });

  context.route<Buffer>('PUT /api/upload/chunk/:id/:index', ({ params, body }) => {
    const pieces = upload(params.id);
    const expectedChunkIndex = pieces.length;
    // The next index equals the number of pieces held: after 0 and 1 only 2 is accepted, and a
    // repeated 1 gets a 409 that names 2.
    if (Number(params.index) !== expectedChunkIndex) throw new Refusal(409, 'Нарушен порядок', { expectedChunkIndex });
    pieces.push(body);
  });

  context.route('POST /api/upload/complete/:id', ({ params }) => store(Buffer.concat(upload(params.id))));

  context.route('GET /uploads/:name', ({ params }) => files.get(`/uploads/${params.name}`));
}
