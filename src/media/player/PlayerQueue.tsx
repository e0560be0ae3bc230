/*
 * Lists the engine's queue and sends each click straight back to the engine. It keeps no copy of
 * its own: selecting, moving, removing and clearing show once the engine's state changes and the
 * list is drawn again.
 */
import { ChevronDown, ChevronUp, Trash2 } from 'lucide-react';
import { IconButton } from '../../widgets/kit/IconButton';
import type { MediaPlayerEngine } from '../engine/MediaPlayerEngine';
import { useMediaPlayerEngine } from '../engine/useMediaPlayerEngine';
import { GhostButton } from '../ui/GhostButton';
import { TrackRow } from '../ui/TrackRow';
import css from './PlayerQueue.module.css';

export function PlayerQueue({ engine }: { engine: MediaPlayerEngine }) {
  // Both selectors hand back a value straight from the state; one that put the two together would
  // build a new object at each call.
  const queue = useMediaPlayerEngine(engine, (state) => state.queue);
  // The current row is found by position, so an index outside the list marks none.
  const currentIndex = useMediaPlayerEngine(engine, (state) => state.currentIndex);

  // Rows are keyed by id, so React keeps a row's elements when it moves, and ids must differ
  // within the queue. Selecting and moving go by index, removing by id. The first row can't go up
  // nor the last down, so the target index stays within the list; a single row can do neither.
  return (
    <section className={css.queue}>
      <header>
        <h3>Очередь воспроизведения ({queue.length})</h3>
        {queue.length > 0 && (
          <GhostButton danger onClick={() => engine.clearQueue()}>
            Очистить
          </GhostButton>
        )}
      </header>
      {queue.length === 0 && <p>Очередь пуста — выберите файлы с устройства или вставьте ссылку выше.</p>}
      <ul>
        {queue.map(({ id, kind, title, artist }, index) => (
          <TrackRow
            key={id}
            kind={kind}
            title={title}
            subtitle={artist}
            isCurrent={index === currentIndex}
            data-qel-dev-player-track={index}
            onSelect={() => engine.selectTrack(index, true)}
          >
            <IconButton
              size="small"
              icon={ChevronUp}
              label="Вверх"
              disabled={index === 0}
              onClick={() => engine.moveTrack(index, index - 1)}
            />
            <IconButton
              size="small"
              icon={ChevronDown}
              label="Вниз"
              disabled={index === queue.length - 1}
              onClick={() => engine.moveTrack(index, index + 1)}
            />
            <IconButton danger size="small" icon={Trash2} label="Удалить" onClick={() => engine.removeTrack(id)} />
          </TrackRow>
        ))}
      </ul>
    </section>
  );
}
