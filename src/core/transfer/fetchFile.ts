import { Failure, ServerRefusal, WebPageInstead } from '../failure';
import { fetchAndRead, isWebPage, type TimedRequest } from '../server/fetchAnswer';
import { TIME_LIMITS_MS } from '../server/requests';
import { readWithinLimit } from './readWithinLimit';
import { MAX_SILENCE_MS } from './watchedConnection';

/** What is larger than any picture or sound only serves to fill the page's memory. */
const MAX_BYTES = 256 * 1024 * 1024;

export interface FileRequest extends TimedRequest {
  /** Whatever loads without a tap needs a lower one. */
  maxBytes?: number;
  /** A web page counts as the file only if its name says so. */
  fileName?: string;
  /** What to say when there is no such file, or none that may be used. */
  failure?: string;
}

/** An unencrypted file: a sticker, a picture or a sound. Also takes the address of a file that is here already. */
export function fetchFile(send: typeof fetch, address: string, request: FileRequest = {}): Promise<Blob> {
  const { maxBytes, fileName = '', failure, ...sent } = request;
  const isHere = /^(blob|data):/.test(address);
  const mayBePage = isHere || /\.x?html?$/i.test(fileName);
  const timeLimitMs = isHere ? TIME_LIMITS_MS.transfer : MAX_SILENCE_MS;
  return fetchAndRead(send, address, { timeLimitMs, ...sent }, async (received, onBytes) => {
    const response = mayBePage ? received : await refuseWebPage(received);
    if (!response.ok) {
      throw new ServerRefusal(failure ?? `Не удалось загрузить файл (HTTP ${response.status})`, response.status);
    }
    const isOwn = isHere && maxBytes === undefined;
    const file = isOwn ? await response.blob() : await readFile(response, onBytes, maxBytes ?? MAX_BYTES);
    if (!file) throw new Failure(failure ?? 'Не удалось загрузить файл');
    return file;
  });
}

/** Whoever logs in reads the page in a browser, so it has one of these types, or none. */
const PAGE_TYPES = /^($|text\/|application\/xhtml)/i;
/** What may stand before a page: blanks, line ends, and the mark of its encoding. */
const BLANK_BYTES = [0x09, 0x0a, 0x0c, 0x0d, 0x20, 0xef, 0xbb, 0xbf];

/**
 * The response as it came, unless it is a web page. An unencrypted file may be HTML too: then its server has to declare it
 * as mere bytes, as ours does with every attachment.
 */
export async function refuseWebPage(response: Response): Promise<Response> {
  const mayBePage = response.status < 500 && PAGE_TYPES.test(response.headers.get('Content-Type') ?? '');
  const copy = mayBePage && response.clone().body;
  if (!copy || !isWebPage(await readFirstCharacter(copy))) return response;
  response.body?.cancel().catch(() => {});
  throw new WebPageInstead(response.status);
}

async function readFirstCharacter(copy: ReadableStream<Uint8Array>): Promise<string> {
  const reader = copy.getReader();
  for (;;) {
    const { value, done } = await reader.read();
    const first = value?.find((byte) => !BLANK_BYTES.includes(byte));
    if (first === undefined && !done) continue;
    // Not awaited: a copy ends only together with the other one.
    reader.cancel().catch(() => {});
    return first === undefined ? '' : String.fromCharCode(first);
  }
}

function readFile(response: Response, onBytes: (count: number) => void, maxBytes: number): Promise<Blob | null> {
  const { body, headers } = response;
  if (!body) return response.blob();
  return readWithinLimit(body, maxBytes, headers.get('Content-Type') ?? '', onBytes);
}
