/*
 * Turns a request, either with a plain body or a multipart form, into one line of text. A
 * transcript by the client wins; the provider is asked only if there is none and some sound was
 * sent.
 */
import type { FastifyRequest } from 'fastify';
import { Fields } from '../../base/fields';
import { badRequest, tooLarge } from '../../base/refusal';
import { partsOf } from '../../files/receiving';
import { oneLine, shorten } from '../dialogue';
import type { AiProvider } from '../provider/aiProvider';
import { soundFile } from '../provider/sound';

export const MAX_PHRASE_LENGTH = 2000;

/**
 * The field's limit counts bytes, and a character takes up to four of them in UTF-8: 4 * 2000 =
 * 8000.
 */
const FORM_LIMITS = {
  files: 1,
  fields: 4,
  fileSize: 2 * 1024 * 1024,
  fieldSize: 4 * MAX_PHRASE_LENGTH,
  headerPairs: 16,
};

/** What was said: as the client recognised it, else as the provider does. "" for nothing. */
export async function recogniseUtterance(ai: AiProvider, request: FastifyRequest): Promise<string> {
  const { fields, audio } = request.isMultipart() ? await readForm(request) : { fields: request.body, audio: null };
  let text = oneLine(new Fields(fields).text('clientTranscript', FORM_LIMITS.fieldSize));
  if (!text && audio?.length) {
    const sound = await soundFile(audio);
    if (!sound) throw badRequest('Неизвестный формат записи');
    text = oneLine(await ai.transcribe([request.caller.id], sound));
  }
  // Longer text is cut, not refused.
  return shorten(text, MAX_PHRASE_LENGTH);
}

/** Into memory, unlike other uploads: the sound isn't encrypted, and must never lie in the data folder. */
async function readForm(request: FastifyRequest): Promise<{ fields: object; audio: Buffer | null }> {
  const fields = new Map<string, unknown>();
  let audio: Buffer | null = null;
  try {
    for await (const part of partsOf(request, { limits: FORM_LIMITS })) {
      if (part.type === 'file') audio = await part.toBuffer();
      else fields.set(part.fieldname, part.value);
    }
  } catch (error) {
    // Only an exceeded size keeps its meaning; other failures to read the form become a plain bad
    // request.
    throw (error as { statusCode?: number }).statusCode === 413 ? tooLarge('Фраза слишком длинная') : badRequest();
  }
  // If a field is repeated, its last value counts.
  return { fields: Object.fromEntries(fields), audio };
}
