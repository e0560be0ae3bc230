import { useState } from 'react';
import type { MediaPlayerEngine } from '../engine/MediaPlayerEngine';
import { browserMediaAccess } from '../links/browserMediaAccess';
import { resolveYouTubeViaServer } from '../links/youTubeStream';
import { SERVER_FALLBACK_CODES } from '../youtube/driver';

interface Attempt {
  code: number;
  /** Why the video doesn't play; null while the server is being asked. */
  message: string | null;
}

export interface ServerStream {
  attempt: Attempt | null;
  /** Asks the server for a stream that plays without YouTube's player. */
  resolve(videoId: string, code?: number): void;
  handlePlayerError(videoId: string, code: number): void;
}

/** The way around YouTube's player, for the current track. Without a tap it is tried once for each track. */
export function useServerStream(engine: MediaPlayerEngine, trackId: string, fallbackTried: Set<string>): ServerStream {
  const [shown, setShown] = useState<{ trackId: string; attempt: Attempt | null }>({ trackId, attempt: null });
  if (shown.trackId !== trackId) setShown({ trackId, attempt: null });

  async function resolve(videoId: string, code = 0): Promise<void> {
    const pending = { trackId, attempt: { code, message: null } };
    setShown(pending);
    const answer = await resolveYouTubeViaServer(videoId, browserMediaAccess);
    if (answer.ok) engine.switchTrackToNativeStream(trackId, { ...answer, src: answer.streamUrl });
    const attempt = answer.ok ? null : { code, message: refusalText(code) + answer.error };
    setShown((now) => (now === pending ? { trackId, attempt } : now));
  }

  return {
    attempt: shown.attempt,
    resolve,
    handlePlayerError(videoId, code) {
      // The player may repeat its error while the server is still looking.
      if (shown.attempt?.message === null) return;
      if (SERVER_FALLBACK_CODES.includes(code) && !fallbackTried.has(trackId)) {
        fallbackTried.add(trackId);
        void resolve(videoId, code);
      } else {
        setShown({ trackId, attempt: { code, message: playerErrorText(code) } });
      }
    },
  };
}

function playerErrorText(code: number): string {
  if (code === 100) return 'Видео YouTube не найдено, удалено или закрыто настройками приватности (код 100).';
  return `Не удалось воспроизвести видео YouTube во встроенном плеере (код ${code || 'неизвестен'}).`;
}

/** Stands before the server's reason. */
function refusalText(code: number): string {
  if (code === 101 || code === 150) return 'Владелец видео запретил его просмотр на сторонних площадках. ';
  return code > 0 ? `Встроенный плеер YouTube вернул ошибку (код ${code}). ` : '';
}
