/** Recognises pasted links: which video service they belong to, and which player shows them. */

const EMBED_PROVIDERS = ['youtube', 'rutube', 'vk', 'vimeo', 'dailymotion'] as const;
export type EmbedProvider = (typeof EMBED_PROVIDERS)[number];
export type MediaKind = 'audio' | 'video';

/** One video of a service. Its id holds only letters, digits, "_" and "-". */
export interface ServiceVideo {
  provider: EmbedProvider;
  id: string;
}

/**
 * The three optional fields come from `embedFields`; a direct link to a file has none of them.
 */
export interface ParsedMediaLink {
  normalizedUrl: string;
  kind: MediaKind;
  /** A placeholder, until the real title is known. */
  title: string;
  /**
   * The service's name, or "URL" for a direct link.
   */
  artist: string;
  embedProvider?: EmbedProvider;
  embedUrl?: string;
  /** Only an id of full length: YouTube's player takes no other. */
  youtubeVideoId?: string;
}

/** Where the services' players are loaded from. */
export const EMBED_ORIGINS = {
  youtube: 'https://www.youtube-nocookie.com',
  rutube: 'https://rutube.ru',
  vk: 'https://vk.com',
  vimeo: 'https://player.vimeo.com',
  dailymotion: 'https://www.dailymotion.com',
} satisfies Record<EmbedProvider, string>;

/** YouTube's names for our quality ids. */
export const YOUTUBE_QUALITY_NAMES: ReadonlyMap<string, string> = new Map([
  ['1080p', 'hd1080'],
  ['720p', 'hd720'],
  ['480p', 'large'],
  ['360p', 'medium'],
  ['240p', 'small'],
]);

/**
 * 720p is left out because it equals the default level. The lowest two share level 0.
 */
const VK_QUALITY_LEVELS: ReadonlyMap<string, number> = new Map([
  ['1080p', 3],
  ['480p', 1],
  ['360p', 0],
  ['240p', 0],
]);
const VK_DEFAULT_LEVEL = 2;

/**
 * The extension counts only at the end or before "?" or "#", so "song.mp3.mp4" isn't audio. None
 * of these patterns has the `g` flag: with it, `test` and `exec` would remember a position between
 * calls.
 */
export const AUDIO_ONLY_EXT_RE = /\.(?:mp3|wav|ogg|oga|flac|aac|m4a|opus)(?:[?#]|$)/i;
/**
 * The domain must open the text or follow "//", with nothing but subdomains between;
 * "notyoutube.com" therefore fails.
 */
export const YOUTUBE_URL_RE = /(?:^|\/\/)(?:[\w-]+\.)*(?:youtube\.com|youtu\.be|youtube-nocookie\.com)(?:[/:?#]|$)/i;
/**
 * Works on the text of a link, without parsing it. The id stops at 32 characters even if more
 * follow.
 */
export const YOUTUBE_PATH_ID_RE =
  /(?:youtu\.be\/|youtube(?:-nocookie)?\.com\/(?:watch\?(?:[^#]*&)?v=|(?:shorts|live|embed|v)\/))([\w-]{6,32})/i;
export const YOUTUBE_ID_RE = /^[\w-]{6,32}$/;
export const YOUTUBE_FULL_ID_RE = /^[\w-]{11}$/;

/**
 * Meant for the host from `readAddress`, which the URL parser has already put in lower case; hence
 * no `i` flag.
 */
const YOUTUBE_HOST_RE = /^youtu\.be$|(?:^|\.)youtube(?:-nocookie)?\.com$/;

/** `path` captures the id. */
const OTHER_SERVICES = [
  { provider: 'rutube', host: /(?:^|\.)rutube\.ru$/, path: /\/(?:video|shorts|play\/embed)\/([a-z0-9]+)/i },
  { provider: 'vk', host: /^(?:m\.)?(?:vk\.com|vk\.ru|vkvideo\.ru)$/, path: /\/(?:video|clip)(-?\d+_\d+)/i },
  { provider: 'vimeo', host: /^(?:player\.)?vimeo\.com$/, path: /\/(?:video\/)?(\d{4,})/i },
  {
    provider: 'dailymotion',
    host: /^(?:dailymotion\.com|dai\.ly)$/,
    // The words "embed" and "video" are long enough to pass for an id.
    path: /\/(?!(?:embed|video)\b)([a-z0-9]{5,})/i,
  },
] satisfies { provider: EmbedProvider; host: RegExp; path: RegExp }[];

const SERVICE_NAMES = {
  youtube: { title: 'YouTube', artist: 'YouTube' },
  rutube: { title: 'Rutube', artist: 'Rutube' },
  vk: { title: 'VK Video', artist: 'VK Видео' },
  vimeo: { title: 'Vimeo', artist: 'Vimeo' },
  dailymotion: { title: 'Dailymotion', artist: 'Dailymotion' },
} satisfies Record<EmbedProvider, { title: string; artist: string }>;

export function normalizeMediaUrl(link: string): string {
  const text = link.trim();
  return /^(?:https?:\/\/|blob:|data:|\/)/i.test(text) ? text : `https://${text}`;
}

/**
 * True for any page of YouTube, with or without a video. Use `extractYouTubeVideoId` to learn
 * whether there is one.
 */
export function isYouTubeUrl(link: string): boolean {
  return YOUTUBE_URL_RE.test(link.trim()) || YOUTUBE_HOST_RE.test(readAddress(link)?.host ?? '');
}

/** "" when the link names no video. */
export function extractYouTubeVideoId(link: string): string {
  const address = readAddress(link);
  if (address && YOUTUBE_HOST_RE.test(address.host)) {
    const { pathname, searchParams } = address.url;
    // Short links carry the id as the first part of the path. Elsewhere `v` goes before the path,
    // and `||` lets an empty `v=` fall through to it.
    const candidate =
      address.host === 'youtu.be'
        ? /[^/]+/.exec(pathname)?.[0]
        : searchParams.get('v') || /\/(?:shorts|embed|live|v)\/([\w-]{6,32})/.exec(pathname)?.[1];
    // A candidate of the wrong shape doesn't end the search: the pattern below still gets its
    // turn.
    if (candidate && YOUTUBE_ID_RE.test(candidate)) return candidate;
  }
  return YOUTUBE_PATH_ID_RE.exec(normalizeMediaUrl(link))?.[1] ?? '';
}

/**
 * YouTube is tried first, then the other services by host. Callers hand this function straight to
 * `map`, so a second parameter would receive the index.
 */
export function findServiceVideo(link: string): ServiceVideo | null {
  const youTubeId = extractYouTubeVideoId(link);
  if (youTubeId) return { provider: 'youtube', id: youTubeId };
  const address = readAddress(link);
  if (!address) return null;
  // The host alone picks the service, so the same path on a foreign host gives null. The id is
  // then sought in the path only, not in the query.
  const service = OTHER_SERVICES.find(({ host }) => host.test(address.host));
  const id = service?.path.exec(address.url.pathname)?.[1];
  return service && id ? { provider: service.provider, id } : null;
}

/**
 * Doesn't fail on odd input: whatever names no video of a service is taken for a direct link to a
 * file.
 */
export function parseMediaUrl(link: string): ParsedMediaLink {
  const normalizedUrl = normalizeMediaUrl(link);
  const video = findServiceVideo(normalizedUrl);
  if (!video) {
    const kind = AUDIO_ONLY_EXT_RE.test(normalizedUrl) ? 'audio' : 'video';
    // The query goes first, since a signature may hold slashes: "song.MP3?signature=a/b" gives
    // "song.MP3". A link that ends in "/" gives an empty name, and the general title steps in.
    const fileName = normalizedUrl.split('?')[0]?.split('/').at(-1);
    return { normalizedUrl, kind, title: fileName || 'Медиапоток', artist: 'URL' };
  }
  const { title, artist } = SERVICE_NAMES[video.provider];
  // Only the title is shortened; the player's address gets the whole id.
  const shownId = video.provider === 'rutube' ? video.id.slice(0, 10) : video.id;
  return { normalizedUrl, kind: 'video', title: `${title} (${shownId})`, artist, ...embedFields(video) };
}

/** What a track needs to be shown in its service's player. */
export function embedFields({
  provider,
  id,
}: ServiceVideo): Pick<ParsedMediaLink, 'embedProvider' | 'embedUrl' | 'youtubeVideoId'> {
  // A YouTube id of another length keeps its `embedUrl` but gets no `youtubeVideoId`: spreading
  // `false` adds no field.
  const hasFullId = provider === 'youtube' && YOUTUBE_FULL_ID_RE.test(id);
  return { embedProvider: provider, embedUrl: buildEmbedUrl(provider, id), ...(hasFullId && { youtubeVideoId: id }) };
}

/** In API mode YouTube's player waits for commands, and is told `origin`, the page's, where one is given. */
export function buildEmbedUrl(
  provider: EmbedProvider,
  id: string,
  quality = 'auto',
  apiMode = false,
  origin = '',
): string {
  const host = EMBED_ORIGINS[provider];
  switch (provider) {
    case 'youtube': {
      const query = new URLSearchParams({ playsinline: '1', rel: '0', modestbranding: '1' });
      const qualityName = YOUTUBE_QUALITY_NAMES.get(quality);
      // One or the other: in API mode the film doesn't start by itself.
      query.set(apiMode ? 'enablejsapi' : 'autoplay', '1');
      if (apiMode && origin) query.set('origin', origin);
      // "auto" and unknown qualities have no name here, so `vq` is left out.
      if (qualityName) query.set('vq', qualityName);
      // The id goes in unescaped, as in the other cases, which relies on the characters that
      // `ServiceVideo` allows.
      return `${host}/embed/${id}?${query}`;
    }
    case 'rutube':
      return `${host}/play/embed/${id}`;
    case 'vk': {
      // "-12_34" splits into owner -12 and video 34; the minus belongs to the owner.
      const [owner, video] = id.split('_');
      // `??` and not `||`, because level 0 is a real choice that would otherwise turn into 2.
      return `${host}/video_ext.php?oid=${owner}&id=${video}&hd=${VK_QUALITY_LEVELS.get(quality) ?? VK_DEFAULT_LEVEL}`;
    }
    case 'vimeo':
      return `${host}/video/${id}?autoplay=1`;
    case 'dailymotion':
      return `${host}/embed/video/${id}?autoplay=1`;
  }
}

export function youTubeWatchUrl(videoId: string): string {
  return `https://www.youtube.com/watch?v=${videoId}`;
}

/**
 * Null when the text can't be parsed as an address, so callers needn't catch anything.
 */
function readAddress(link: string): { url: URL; host: string } | null {
  try {
    // A bare path belongs to our own server, whose name doesn't matter here.
    const url = new URL(normalizeMediaUrl(link), 'http://localhost');
    return { url, host: url.hostname.replace(/^www\./, '') };
  } catch {
    return null;
  }
}
