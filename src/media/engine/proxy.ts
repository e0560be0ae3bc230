import { isYouTubeUrl } from '../../../protocol/media/links';
import { fetchAndRead, readAnswer } from '../../core/server/fetchAnswer';
import type { MediaAccess } from '../links/mediaAccess';
import { linkOf, type MediaTrack } from './playerState';

const PROBE_TIME_LIMIT_MS = 3500;

const PROXY_REFUSALS: Record<number, string> = {
  401: 'Требуется авторизация для загрузки медиа по ссылке (401)',
  422: 'Ссылка ведёт не на прямой медиафайл, а на веб-страницу (422)',
  502: 'Внешний медиа-источник недоступен или отклонил соединение (502)',
};

export function buildProxyPath(link: string): string {
  return `/api/media/proxy?${new URLSearchParams({ url: link })}`;
}

export function isOnOwnServer(address: string, { server }: MediaAccess): boolean {
  const home = originOf(server.getServerUrl());
  return home !== null && originOf(address, home) === home;
}

/** The track as it plays through the server, or null when it can't. */
export function throughProxy(track: MediaTrack, access: MediaAccess): MediaTrack | null {
  const link = linkOf(track);
  if (track.embedUrl || track.isObjectUrl || track.usingProxy) return null;
  if (!/^https?:\/\//i.test(link) || link.includes('/api/media/') || isYouTubeUrl(link)) return null;
  // The token gives our own server away under any other name too, and must not be passed on.
  const token = access.server.getAuthToken();
  if (isOnOwnServer(link, access) || (token && link.includes(token))) return null;
  return { ...track, originalSrc: link, src: buildProxyPath(link), usingProxy: true };
}

/** An element doesn't say why it failed; the proxy does. null when it has no complaint, or doesn't answer. */
export async function probeProxyErrorMessage(proxyPath: string, access: MediaAccess): Promise<string | null> {
  const { server, signedMedia } = access;
  const address = server.resolveUrl(await signedMedia.getSignedMediaUrl(proxyPath));
  const request = {
    headers: { Range: 'bytes=0-0' },
    token: server.getAuthToken(),
    timeLimitMs: PROBE_TIME_LIMIT_MS,
  };
  return fetchAndRead(server.fetch, address, request, async (response) => {
    const { ok, status, body } = response;
    if (ok || status in PROXY_REFUSALS) {
      await body?.cancel();
      return PROXY_REFUSALS[status] ?? null;
    }
    const { reason } = readAnswer(status, await response.text());
    return reason ? `${reason} (${status})` : `Не удалось воспроизвести медиафайл через прокси (код ${status})`;
  }).catch(() => null);
}

export function originOf(address: string, base?: string): string | null {
  try {
    return new URL(address, base).origin;
  } catch {
    return null;
  }
}
