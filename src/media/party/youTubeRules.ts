import type { WatchPartyTrack } from '../../../protocol/media/party';
import { isPlaceholderTitle } from '../../../protocol/media/titles';
import { lacksTitle } from '../engine/tracks';
import { PLAYER_STATE, type YouTubeStatus } from '../youtube/driver';

const SEEK_TOLERANCE_SEC = 0.5;
const STALE_REPORT_SEC = 1.5;
const DURATION_TOLERANCE_SEC = 2;

const EMBEDDING_FORBIDDEN = 'Владелец видео запретил встроенный просмотр на сторонних сайтах';

const ERROR_TEXTS: Record<number, string> = {
  2: 'Некорректная ссылка или идентификатор видео YouTube',
  5: 'Ошибка HTML5-плеера YouTube при воспроизведении этого видео',
  100: 'Видео YouTube не найдено, удалено или закрыто настройками приватности',
  101: EMBEDDING_FORBIDDEN,
  150: EMBEDDING_FORBIDDEN,
  153: 'Ошибка конфигурации или ограничения домена YouTube',
};

export function describePlayerError(code: number): string {
  const text = ERROR_TEXTS[code] ?? 'Не удалось загрузить видео YouTube во встроенном плеере';
  return `${text} (код ${code || 'неизвестен'}).`;
}

export function describeFallbackFailure(code: number, reason: string): string {
  if (ERROR_TEXTS[code] === EMBEDDING_FORBIDDEN) return `${EMBEDDING_FORBIDDEN}. ${reason}`;
  return code > 0 ? `Встроенный плеер YouTube вернул ошибку (код ${code}). ${reason}` : reason;
}

/** The commands that bring the player in step, to be given in this order. */
export function correctPlayer(
  player: Pick<YouTubeStatus, 'state' | 'currentTime'>,
  playing: boolean,
  expected: number,
): { mustSeek?: true; transport?: 'play' | 'pause' } {
  const transport = playing ? 'play' : 'pause';
  // A seek starts any player that isn't paused, so the transport always follows it.
  if (Math.abs(player.currentTime - expected) > SEEK_TOLERANCE_SEC) return { mustSeek: true, transport };
  // Told to play, a player at its end would begin again while the others finish.
  const isInStep = player.state === PLAYER_STATE.ended || player.state === PLAYER_STATE[playing ? 'playing' : 'paused'];
  return isInStep ? {} : { transport };
}

/** A player goes on reporting its old position for a moment after it was told to seek. */
export function isStalePosition(position: number, expected: number, playing: boolean, isEcho: boolean): boolean {
  if (Math.abs(position - expected) <= STALE_REPORT_SEC) return false;
  return !playing || (isEcho && position < STALE_REPORT_SEC && expected > 2);
}

/** What the queue's entry lacks of what the player has learnt; null when there is nothing to report. */
export function findMissingMeta(
  entry: WatchPartyTrack,
  learnt: Pick<YouTubeStatus, 'title' | 'author' | 'duration'>,
  mayReportDuration: boolean,
): { title: string; artist: string; duration: number } | null {
  const duration = Math.round(learnt.duration);
  const wantsTitle = learnt.title !== '' && (entry.titleResolving || lacksTitle(entry));
  const isDurationOff = !entry.duration || Math.abs(entry.duration - duration) > DURATION_TOLERANCE_SEC;
  if (!wantsTitle && !(mayReportDuration && duration > 0 && isDurationOff)) return null;
  const title = (wantsTitle ? learnt.title : entry.title || learnt.title).trim();
  if (!title || isPlaceholderTitle(title)) return null;
  return { title, artist: learnt.author || entry.artist || 'YouTube', duration };
}
