/*
 * Lists the recordings that `transfers` keeps as unsent, each with a button to retry and one to
 * discard it. Both work by the note's id, and the row goes away once the store no longer holds the
 * note.
 */
import { Mic, RefreshCw, Video, X } from 'lucide-react';
import { useStore } from 'zustand';
import { formatDuration } from '../../../widgets/format/times';
import { Button } from '../../../widgets/kit/Button';
import { Icon } from '../../../widgets/kit/Icon';
import { IconButton } from '../../../widgets/kit/IconButton';
import type { Transfers } from '../../writing/transfers';
import css from './UnsentNotes.module.css';

/** Recordings whose upload failed, kept until they are retried or discarded. */
export function UnsentNotes({ transfers }: { transfers: Transfers }) {
  const notes = useStore(transfers.store, ({ unsentNotes }) => unsentNotes);
  // An empty list renders nothing. The alert role lets screen readers announce a row when it
  // appears. A mode other than voice is shown as video.
  return notes.map(({ id, mode, duration }) => (
    <div key={id} role="alert" className={css.note}>
      <Icon of={mode === 'voice' ? Mic : Video} size={20} />
      <div>
        <b className="qel-one-line">{mode === 'voice' ? 'Голосовое сообщение' : 'Видеосообщение'}</b>
        <p className="qel-one-line">Не отправлено • {formatDuration(duration)}</p>
      </div>
      <Button size="small" icon={RefreshCw} onClick={() => transfers.retryNote(id)}>
        Повторить
      </Button>
      <IconButton icon={X} label="Удалить запись" onClick={() => transfers.discardNote(id)} />
    </div>
  ));
}
