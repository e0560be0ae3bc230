import { parseMediaUrl } from '../../protocol/media/links';
import {
  cleanClientTitle,
  isValidResolvedClientTitle,
  type ResolvedMediaMeta,
  readServiceMeta,
  titleEndpoint,
} from '../../protocol/media/titles';
import { Refusal } from '../base/refusal';
import { TimeLimit } from '../base/timeLimit';
import { type Outbound, readStart } from './outbound/outbound';

const TIMEOUT_MS = 6000;
/** A title stands near the top of its page. */
const MAX_BYTES = 256 * 1024;

/** The title that a link's service or page gives it. Null when there is none, for whatever reason. */
export async function findTitle(outbound: Outbound, userId: string, link: string): Promise<ResolvedMediaMeta | null> {
  const { normalizedUrl, artist, kind } = parseMediaUrl(link);
  const endpoint = titleEndpoint(link);
  // Where a service has an endpoint, its page is not asked: a robot gets a consent or sign-in page there.
  if (endpoint) return readServiceMeta(await fetchText(outbound, userId, endpoint, /json|javascript/i), artist);
  const title = titleOfPage(await fetchText(outbound, userId, normalizedUrl, /html/i));
  return title ? { resolved: true, title, artist, kind } : null;
}

/** The start of the text at this address; "" when it can't be had or is of another type. */
async function fetchText(outbound: Outbound, userId: string, url: string, wantedType: RegExp): Promise<string> {
  const limit = new TimeLimit(TIMEOUT_MS);
  try {
    const { status, header, body } = await outbound.get({ userId, url, signal: limit.signal });
    const type = header('content-type');
    if (status !== 200 || !wantedType.test(type)) return '';
    const bytes = (await readStart(body, MAX_BYTES)).subarray(0, MAX_BYTES);
    const charset = /charset=["']?([\w-]+)/i.exec(`${type} ${bytes.toString('latin1', 0, 1024)}`)?.[1];
    return decoderFor(charset).decode(bytes);
  } catch (error) {
    if (error instanceof Refusal) return '';
    throw error;
  } finally {
    limit.end();
  }
}

function decoderFor(charset = 'utf-8') {
  try {
    return new TextDecoder(charset);
  } catch {
    return new TextDecoder();
  }
}

/** No pattern here runs past a "<", which keeps them linear on a hostile page. */
function titleOfPage(html: string): string {
  const sharingTag = html.match(/<meta\s[^<>]*>/gi)?.find((tag) => /=["']og:title["']/i.test(tag)) ?? '';
  const candidates = [/\scontent=(["'])(.*?)\1/is.exec(sharingTag)?.[2], /<title[^<>]*>([^<]*)</i.exec(html)?.[1]];
  return cleanClientTitle(candidates.find((title) => title && isValidResolvedClientTitle(title)) ?? '');
}
