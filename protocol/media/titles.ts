import { readNumber, readRecord, readText } from '../untrusted';
import { findServiceVideo, type MediaKind, normalizeMediaUrl, youTubeWatchUrl } from './links';

export const MAX_TITLE_LENGTH = 180;

/** More than any title needs. Some patterns below take quadratic time, so longer texts are cut first. */
const MAX_RAW_TITLE_LENGTH = 4000;

export interface ResolvedMediaMeta {
  resolved: true;
  title: string;
  artist?: string;
  duration?: number;
  kind?: MediaKind;
}

export const CLIENT_HTML_ENTITIES: ReadonlyMap<string, string> = new Map(
  Object.entries({
    amp: '&',
    quot: '"',
    apos: "'",
    lt: '<',
    gt: '>',
    nbsp: ' ',
    laquo: '«',
    raquo: '»',
    ldquo: '“',
    rdquo: '”',
    lsquo: '‘',
    rsquo: '’',
    mdash: '—',
    ndash: '–',
    hellip: '…',
    bull: '•',
    middot: '·',
    copy: '©',
    reg: '®',
    trade: '™',
  }),
);

const GENERIC_TITLES = [
  /youtube|rutube|vk|vk видео|vk video|вконтакте|vimeo|dailymotion|видео|video/,
  /just a moment\.{0,3}|access denied|403 forbidden|404 not found|429 too many requests/,
  /упс,?\s*неправильная ссылка|ошибка|error/,
  /авторизация(?:\s+(?:вконтакте|vk|youtube|rutube|vimeo|dailymotion|на\s+сайте?))?/,
  /вход(?:\s+(?:вконтакте|vk|в\s*вк|на\s+сайте?))?|войдите|sign\s*in|log\s*in/,
];

/** What start pages, sign-in pages and error pages call themselves. */
export const GENERIC_CLIENT_TITLE_RE = new RegExp(`^(?:${GENERIC_TITLES.map(({ source }) => source).join('|')})$`, 'i');

const SERVICE_ENDINGS = [
  /\s*[-–—|•·]\s*(?:Видео|Video)$/i,
  /\s*[-–—|•·]\s*(?:YouTube|Rutube|VK Видео|VK Video|VK|ВКонтакте|Vimeo|Dailymotion)$/i,
  /\son\sVimeo$/i,
];

/** In one pass, so that a doubly escaped reference is decoded once. */
export function decodeClientHtmlEntities(text: string): string {
  return text.replace(/&(?:#x([0-9a-f]+)|#(\d+)|([a-z]+));/gi, (reference, hex, decimal, name) => {
    if (name) return CLIENT_HTML_ENTITIES.get(name.toLowerCase()) ?? reference;
    const codePoint = hex ? Number.parseInt(hex, 16) : Number(decimal);
    return codePoint <= 0x10ffff ? String.fromCodePoint(codePoint) : '';
  });
}

export function cleanClientTitle(text: string): string {
  let title = decodeClientHtmlEntities(text.slice(0, MAX_RAW_TITLE_LENGTH))
    .replace(/[\r\n\t]+/g, ' ')
    .replace(/\s{2,}/g, ' ')
    .trim();
  // Twice, since the endings come in either order.
  for (const ending of [...SERVICE_ENDINGS, ...SERVICE_ENDINGS]) title = title.replace(ending, '').trim();
  return title.slice(0, MAX_TITLE_LENGTH);
}

export function isValidResolvedClientTitle(text: string): boolean {
  const title = cleanClientTitle(text);
  return title.length >= 2 && !GENERIC_CLIENT_TITLE_RE.test(title);
}

/** What a service's link is called until its title is known, such as "YouTube (<id>)". */
export function isPlaceholderTitle(title: string): boolean {
  return /^(?:YouTube|Rutube|VK Video|Vimeo|Dailymotion)\s*\(/i.test(title);
}

/** Where the link's service tells its title as JSON. VK and direct media have no such address. */
export function titleEndpoint(link: string): string | null {
  const video = findServiceVideo(link);
  const encodedLink = encodeURIComponent(normalizeMediaUrl(link));
  switch (video?.provider) {
    case 'youtube':
      return `https://www.youtube.com/oembed?url=${encodeURIComponent(youTubeWatchUrl(video.id))}&format=json`;
    case 'rutube':
      return `https://rutube.ru/api/video/${video.id}/?format=json`;
    case 'vimeo':
      return `https://vimeo.com/api/oembed.json?url=${encodedLink}`;
    case 'dailymotion':
      return `https://www.dailymotion.com/services/oembed?url=${encodedLink}`;
    default:
      return null;
  }
}

/** The answer of a title endpoint; null without a usable title. */
export function readServiceMeta(input: unknown, serviceName: string): ResolvedMediaMeta | null {
  const answer = readRecord(input) ?? {};
  const title = readText(answer.title);
  if (!isValidResolvedClientTitle(title)) return null;
  const author = readText(answer.author_name ?? readRecord(answer.author)?.name).trim();
  const duration = readNumber(Number(answer.duration));
  return {
    resolved: true,
    title: cleanClientTitle(title),
    artist: author.slice(0, MAX_TITLE_LENGTH) || serviceName,
    kind: 'video',
    ...(duration ? { duration } : {}),
  };
}
