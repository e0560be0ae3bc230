/*
 * Shows the party's queue, with the form for adding media above it for those who may control the
 * room. Each row works out which actions its viewer may use and shows them as small buttons or, in
 * the compact arrangement, in a strip that opens below the track. The card holds the id of the one
 * open strip, and everything else comes from the party store. Actions go to watchParty; clearing
 * the queue only sets a confirmation in the store.
 */
import { ChevronDown, ChevronUp, Ellipsis, Lock, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { WatchPartyTrack } from '../../../../../protocol/media/party';
import { Button } from '../../../../widgets/kit/Button';
import { classes } from '../../../../widgets/kit/classes';
import { Icon } from '../../../../widgets/kit/Icon';
import { IconButton } from '../../../../widgets/kit/IconButton';
import { GhostButton } from '../../../ui/GhostButton';
import { TrackRow } from '../../../ui/TrackRow';
import { selectCanControl } from '../../partyState';
import { useParty } from '../../useParty';
import { watchParty } from '../../watchParty';
import { AddToQueue } from './AddToQueue';
import css from './QueueCard.module.css';

export function QueueCard({ compact }: { compact: boolean }) {
  // The fallback stands outside the selector on purpose: inside it, each call would return a new
  // array and look like a change.
  const queue = useParty(({ party }) => party?.queue) ?? [];
  const canControl = useParty(selectCanControl);
  // One id for the whole card, so opening a strip closes any other. Being an id and not an index,
  // it stays with its track when the queue is reordered.
  const [openTrackId, setOpenTrackId] = useState<string | null>(null);

  return (
    <div className={classes(css.card, compact && css.compact)}>
      {canControl && <AddToQueue compact={compact} />}
      {!canControl && !compact && (
        <p className={css.note} data-qel-wp-host-only-media-notice="true">
          <Icon of={Lock} size={16} />В режиме «Только хост» добавлять медиа может только ведущий
        </p>
      )}
      <section className={css.queue} data-qel-wp-queue="true">
        <header>
          <h2>Очередь ({queue.length})</h2>
          {canControl && queue.length > 0 && (
            <GhostButton
              danger
              data-qel-wp-queue-clear="true"
              onClick={() => watchParty.setView({ confirmation: 'clear' })}
            >
              Очистить
            </GhostButton>
          )}
        </header>
        {queue.length === 0 && (
          <p className={css.note}>
            {canControl ? 'Очередь пуста — вставьте ссылку на видео/музыку или выберите файл.' : 'Очередь пуста'}
          </p>
        )}
        <ul>
          {queue.map((track, index) => (
            <QueueRow
              key={track.id}
              track={track}
              index={index}
              count={queue.length}
              compact={compact}
              isOpen={track.id === openTrackId}
              onToggle={() => setOpenTrackId(track.id === openTrackId ? null : track.id)}
            />
          ))}
        </ul>
      </section>
    </div>
  );
}

interface QueueRowProps {
  track: WatchPartyTrack;
  index: number;
  /**
   * Length of the whole queue, by which a row knows whether it is the last.
   */
  count: number;
  compact: boolean;
  /** Whether its strip of actions is open, in the compact arrangement. */
  isOpen: boolean;
  /**
   * Opens this row's strip, or closes it if it is the open one.
   */
  onToggle: () => void;
}

/**
 * Scrolls a newly opened strip into view, moving no further than needed. React calls it with the
 * element on mount and with null on unmount, hence the optional call. Defined outside the
 * component it keeps its identity, so it does not run again on every render.
 */
const reveal = (strip: HTMLElement | null) => void strip?.scrollIntoView({ block: 'nearest' });

function QueueRow({ track, index, count, compact, isOpen, onToggle }: QueueRowProps) {
  const canControl = useParty(selectCanControl);
  const isOwn = useParty(({ userId }) => userId === track.addedByUserId);
  const isCurrent = useParty(({ party }) => party?.playback.currentIndex === index);
  // A strip is worth opening only if there is something to move. With a single track, or for a
  // viewer without control, the compact row falls back to inline buttons.
  const hasStrip = compact && canControl && count > 1;
  // In a compact queue of one track this is false and only the delete button remains. In a wide
  // queue of one it is true, and both arrows are shown but disabled.
  const canMove = canControl && (hasStrip || !compact);
  // Can be false or empty; the subtitle filters such values out before joining, so no stray
  // separator appears.
  const addedBy = !compact && track.addedByName && `добавил(а) ${track.addedByName}`;

  // One list serves both the strip and the inline buttons. Someone who cannot control the room
  // still gets the delete action on tracks they added themselves.
  const actions = [
    {
      label: 'Вверх',
      icon: ChevronUp,
      offered: canMove,
      disabled: index === 0,
      // Passes the track's id along with its old and new index. The first row has its button
      // disabled, so the target does not drop below 0.
      run: () => watchParty.moveTrack(track.id, index, index - 1),
    },
    {
      label: 'Вниз',
      icon: ChevronDown,
      offered: canMove,
      disabled: index === count - 1,
      run: () => watchParty.moveTrack(track.id, index, index + 1),
    },
    {
      label: 'Удалить',
      icon: Trash2,
      offered: canControl || isOwn,
      danger: true,
      run: () => watchParty.removeTrack(track.id),
    },
  ].filter(({ offered }) => offered);

  // Used only by the strip's buttons, which exist while the strip is open, so the toggle closes
  // it. It closes before the action starts and does not wait for the result.
  const closeAnd = (run: () => void) => () => {
    onToggle();
    run();
  };
  const strip = hasStrip && isOpen && (
    <div ref={reveal} className={css.strip}>
      {actions.map(({ label, icon, danger, disabled, run }) => (
        <Button
          key={label}
          size="small"
          look={danger ? 'danger' : 'raised'}
          icon={icon}
          disabled={disabled}
          onClick={closeAnd(run)}
        >
          {label}
        </Button>
      ))}
    </div>
  );

  return (
    <TrackRow
      kind={track.kind}
      title={track.title}
      subtitle={[track.artist, addedBy].filter(Boolean).join(' • ')}
      isCurrent={isCurrent}
      isResolving={track.titleResolving}
      disabled={!canControl}
      below={strip}
      data-qel-wp-queue-item={index}
      onSelect={() => watchParty.sendPlaybackAction({ action: 'select', index, trackId: track.id, autoPlay: true })}
    >
      {hasStrip ? (
        <IconButton icon={Ellipsis} label="Действия с треком" aria-expanded={isOpen} onClick={onToggle} />
      ) : (
        actions.map(({ label, icon, danger, disabled, run }) => (
          <IconButton
            key={label}
            size="small"
            icon={icon}
            label={label}
            danger={danger}
            disabled={disabled}
            onClick={run}
          />
        ))
      )}
    </TrackRow>
  );
}
