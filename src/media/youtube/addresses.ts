import { YOUTUBE_QUALITY_NAMES } from '../../../protocol/media/links';
import { isNative } from '../../core/native/shell';
import { browserMediaAccess } from '../links/browserMediaAccess';

export interface BridgeUrlOptions {
  autoplay?: boolean;
  jsapi?: boolean;
  bridgeId?: string;
  quality?: string;
}

const BRIDGE_PATH = '/yt-embed.html';
const LOOPBACK_HOSTS = ['localhost', '127.0.0.1', '[::1]'];

const isWebPage = () => /^https?:$/.test(location.protocol);

/** The page's origin, or "" when YouTube wouldn't take it for an embedding site. */
export function getSafeYouTubeOrigin(): string {
  return isWebPage() && !LOOPBACK_HOSTS.includes(location.hostname) ? location.origin : '';
}

export function buildYouTubeBridgeUrl(videoId: string, options: BridgeUrlOptions): string {
  const query = new URLSearchParams({
    v: videoId,
    autoplay: options.autoplay ? '1' : '0',
    jsapi: options.jsapi ? '1' : '0',
  });
  const qualityName = YOUTUBE_QUALITY_NAMES.get(options.quality ?? '');
  if (options.bridgeId) query.set('bridgeId', options.bridgeId);
  if (qualityName) query.set('vq', qualityName);
  // A page that came from a server may frame only that one, even when the user has named another.
  const page =
    isWebPage() && !isNative ? location.origin + BRIDGE_PATH : browserMediaAccess.server.resolveUrl(BRIDGE_PATH);
  return `${page}?${query}`;
}
