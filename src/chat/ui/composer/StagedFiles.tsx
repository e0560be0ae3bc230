import { FileText, Pencil, X } from 'lucide-react';
import { useState } from 'react';
import { useStore } from 'zustand';
import { haptic } from '../../../core/native/haptic';
import { fontFor } from '../../../widgets/format/fold';
import { formatSize } from '../../../widgets/format/size';
import { Button } from '../../../widgets/kit/Button';
import { Icon } from '../../../widgets/kit/Icon';
import { IconButton } from '../../../widgets/kit/IconButton';
import { PrimaryBtn } from '../../../widgets/kit/PrimaryBtn';
import { TextField } from '../../../widgets/kit/TextField';
import { isEditablePhoto, type StagedAttachment } from '../../writing/staging';
import type { Transfers } from '../../writing/transfers';
import { isSubmitKey } from '../useComposerField';
import { photoEditor } from './dialogs';
import { useFetched } from './fetchedOnUse';
import css from './StagedFiles.module.css';

/** Files that wait to be sent, with one caption for all. */
export function StagedFiles({ transfers }: { transfers: Transfers }) {
  const staged = useStore(transfers.store, (state) => state.staged);
  const caption = useStore(transfers.store, (state) => state.caption);
  const [editedId, setEditedId] = useState<string | null>(null);
  const edited = staged.find(({ id }) => id === editedId);
  const closeEditor = () => setEditedId(null);
  const PhotoEditorModal = useFetched(photoEditor, edited !== undefined, closeEditor);
  if (staged.length === 0) return null;

  const send = () => {
    haptic();
    transfers.sendStaged();
  };

  return (
    <section className={css.staged}>
      <h3 className={css.head}>
        Вложения к отправке ({staged.length})
        <Button look="plain" size="small" onClick={transfers.clearStaged}>
          Очистить все
        </Button>
      </h3>
      <ul className={css.files}>
        {staged.map((entry) => (
          <StagedFile
            key={entry.id}
            entry={entry}
            onEdit={() => {
              haptic();
              setEditedId(entry.id);
            }}
            onRemove={() => transfers.unstage(entry.id)}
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
          onKeyDown={(event) => {
            if (!isSubmitKey(event)) return;
            // Or the form around it would send the text as well.
            event.preventDefault();
            send();
          }}
        />
        <PrimaryBtn data-qel-stage-send="true" onClick={send}>
          Отправить ({staged.length})
        </PrimaryBtn>
      </div>
      {edited && PhotoEditorModal && (
        <PhotoEditorModal
          file={edited.file}
          initialCaption={caption}
          onCancel={closeEditor}
          onConfirm={(file, newCaption) => {
            closeEditor();
            transfers.replaceStaged(edited.id, file, newCaption);
          }}
        />
      )}
    </section>
  );
}

interface StagedFileProps {
  entry: StagedAttachment;
  onEdit: () => void;
  onRemove: () => void;
}

function StagedFile({ entry: { file, isImage, previewUrl }, onEdit, onRemove }: StagedFileProps) {
  return (
    <li className={css.file}>
      <span className={css.view}>
        {previewUrl ? <img src={previewUrl} alt="" /> : <Icon of={FileText} size={20} />}
      </span>
      <b>{file.name}</b>
      <small>{formatSize(file.size)}</small>
      <span className={css.end}>
        {isImage && isEditablePhoto(file) && (
          <IconButton icon={Pencil} label="Редактировать фото" data-qel-stage-edit-photo="true" onClick={onEdit} />
        )}
        <IconButton icon={X} label="Убрать вложение" onClick={onRemove} />
      </span>
    </li>
  );
}
