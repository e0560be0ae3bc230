import { type RefObject, useEffect } from 'react';
import { announceMedia, onMediaEvent } from '../../../widgets/voice/mediaEvents';

/** One thing sounds at a time: call the answer when the player starts. */
export function useMediaTurn(player: RefObject<HTMLMediaElement | null>, messageId: string): () => void {
  const id = `file-${messageId}`;
  useEffect(() => {
    const listening = new AbortController();
    onMediaEvent('qel:media-play', (playing) => playing !== id && player.current?.pause(), listening.signal);
    return () => listening.abort();
  }, [id, player]);
  return () => announceMedia('qel:media-play', id);
}
