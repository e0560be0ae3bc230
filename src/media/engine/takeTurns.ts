import { announceMedia, onMediaEvent } from '../../widgets/messages/voice/mediaEvents';
import type { MediaPlayerEngine } from './MediaPlayerEngine';

/** One sound at a time: a player that starts silences all others, and learns when another one starts. */
export function takeTurns(
  id: string,
  engine: Pick<MediaPlayerEngine, 'getState' | 'subscribe'>,
  onOther: (id: string) => void,
): void {
  let { playing } = engine.getState();
  engine.subscribe(() => {
    const wasPlaying = playing;
    ({ playing } = engine.getState());
    if (playing && !wasPlaying) announceMedia('qel:media-play', id);
  });
  onMediaEvent('qel:media-play', (other) => other !== id && onOther(other));
}
