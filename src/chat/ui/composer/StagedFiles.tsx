import { FileText, Pencil, X } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { useStore } from 'zustand';
import { haptic } from '../../../core/native/haptic';
import { fontFor } from '../../../widgets/format/fold';
import { formatSize } from '../../../widgets/format/size';
import { Button } from '../../../widgets/kit/Button';
import { classes } from '../../../widgets/kit/classes';
import { Icon } from '../../../widgets/kit/Icon';
import { IconButton } from '../../../widgets/kit/IconButton';
import { PrimaryBtn } from '../../../widgets/kit/PrimaryBtn';
import { TextField } from '../../../widgets/kit/TextField';
import { isEditablePhoto, type StagedAttachment } from '../../writing/staging';
import type { Transfers } from '../../writing/transfers';
import { PhotoEditorDialog } from './dialogs';
import css from './StagedFiles.module.css';
import { isSubmitKey } from './useComposerField';

/** What differs between the layouts. */
export interface StagedFilesLook {
  /** The files stand in a column, or in a row that scrolls sideways. */
  direction: 'column' | 'row';
  buttonSize: 'regular' | 'small';
  sendLabel(count: number): string;
  sendMarker?: `data-qel-${string}`;
  editPhotoMarker: `data-qel-${string}`;
}

/** The tray of files that wait to be sent, with one caption for all. */
export function StagedFiles({ transfers, look }: { transfers: Transfers; look: StagedFilesLook }) {
  const staged = useStore(transfers.store, (state) => state.staged);
  const caption = useStore(transfers.store, (state) => state.caption);
  const [editedId, setEditedId] = useState<string | null>(null);
  if (staged.length === 0) return null;

  const send = () => {
    haptic();
    transfers.sendStagedAttachments();
  };
  const sendOnEnter = (event: KeyboardEvent) => {
    if (!isSubmitKey(event)) return;
    // Otherwise the surrounding form would send the composer's text as well.
    event.preventDefault();
    send();
  };
  const editPhoto = (id: string) => {
    haptic();
    setEditedId(id);
  };

  return (
    <section className={css.staged}>
      <h3 className={css.head}>
        Вложения к отправке ({staged.length})
        <Button look="plain" size="small" onClick={transfers.clearStagedAttachments}>
          Очистить все
        </Button>
      </h3>
      <ul className={classes(css.files, look.direction === 'row' && css.row)}>
        {staged.map((entry) => (
          <StagedFile
            key={entry.id}
            entry={entry}
            look={look}
            onEdit={() => editPhoto(entry.id)}
            onRemove={() => transfers.removeStagedAttachment(entry.id)}
          />
        ))}
      </ul>
      <div className={css.send}>
        <TextField
          className={css.caption}
          dir="auto"
          style={{ fontFamily: fontFor(caption) }}
          placeholder="Подпись..."
          aria-label="Подпись"
          autoCapitalize="sentences"
          autoCorrect="on"
          enterKeyHint="send"
          value={caption}
          onChange={transfers.setCaption}
          onKeyDown={sendOnEnter}
        />
        <PrimaryBtn {...(look.sendMarker && { [look.sendMarker]: 'true' })} onClick={send}>
          {look.sendLabel(staged.length)}
        </PrimaryBtn>
      </div>
      <PhotoEditorDialog transfers={transfers} stagedId={editedId} onClose={() => setEditedId(null)} />
    </section>
  );
}

interface StagedFileProps {
  entry: StagedAttachment;
  look: StagedFilesLook;
  onEdit: () => void;
  onRemove: () => void;
}

function StagedFile({ entry: { file, isImage, previewUrl }, look, onEdit, onRemove }: StagedFileProps) {
  return (
    <li className={css.file}>
      <span className={css.view}>
        {previewUrl ? <img src={previewUrl} alt="" /> : <Icon of={FileText} size={20} />}
      </span>
      <b dir="auto">{file.name}</b>
      <small>{formatSize(file.size)}</small>
      <span className={css.end}>
        {isImage && isEditablePhoto(file) && (
          <IconButton
            {...{ [look.editPhotoMarker]: 'true' }}
            icon={Pencil}
            size={look.buttonSize}
            label="Редактировать фото"
            onClick={onEdit}
          />
        )}
        <IconButton icon={X} size={look.buttonSize} label="Убрать вложение" onClick={onRemove} />
      </span>
    </li>
  );
}
