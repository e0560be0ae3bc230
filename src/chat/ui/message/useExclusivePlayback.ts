import { type RefObject, useEffect } from 'react';
import { announceMedia, onMediaEvent } from '../../../widgets/messages/voice/mediaEvents';

/** Pauses the player when another one starts. Returns its `onPlay`, which pauses the others. */
export function useExclusivePlayback(player: RefObject<HTMLMediaElement | null>, messageId: string): () => void {
  const id = `file-${messageId}`;
  useEffect(() => {
    const listening = new AbortController();
    onMediaEvent('qel:media-play', (playing) => playing !== id && player.current?.pause(), listening.signal);
    return () => listening.abort();
  }, [id, player]);
  return () => announceMedia('qel:media-play', id);
}
