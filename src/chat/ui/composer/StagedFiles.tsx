/*
 * Shows the files staged in `transfers`, each with a preview, its size and buttons to edit or
 * remove it. The tray keeps no copy of the list: removing and clearing go to `transfers`, whose
 * store then renders the tray again. Editing only records the file's id and a caption in
 * `dialogs`, and `PhotoEditorDialog`, mounted inside the tray, reacts to that. With the last file
 * gone the tray disappears, and the editor with it.
 */
import { Pencil, X } from 'lucide-react';
import { useStore } from 'zustand';
import { haptic } from '../../../core/native/haptic';
import { OneLine } from '../../../widgets/format/OneLine';
import { Button } from '../../../widgets/kit/Button';
import { classes } from '../../../widgets/kit/classes';
import { IconButton } from '../../../widgets/kit/IconButton';
import type { Conversation } from '../../conversation';
import { isEditablePhoto, type StagedAttachment } from '../../writing/staging';
import { WhenSeen } from '../WhenSeen';
import { PhotoEditorDialog } from './dialogs';
import css from './StagedFiles.module.css';
import { StagedPreview } from './StagedPreview';

const EDIT_PHOTO = 'Редактировать фото';

/** What differs between the layouts. */
export interface StagedFilesLook {
  /** The files stand in a column, or as cards in a row that scrolls sideways. */
  direction: 'column' | 'row';
  buttonSize: 'regular' | 'small';
  formatSize(bytes: number): string;
  /**
   * The name of a data attribute, which differs by layout; see `editAttributes` for how it is set.
   */
  editPhotoMarker: `data-qel-${string}`;
}

/** The tray of files that wait to be sent. The composer's own field and button caption and send them. */
export function StagedFiles({ conversation, look }: { conversation: Conversation; look: StagedFilesLook }) {
  const { composer, transfers, dialogs } = conversation;
  const staged = useStore(transfers.store, (state) => state.staged);
  if (staged.length === 0) return null;

  const editPhoto = (id: string) => {
    haptic();
    // Read at the moment of the click and not subscribed to, so typing in the field doesn't render
    // the tray again.
    const { text, edited } = composer.store.getState();
    // What stands in the field becomes the photo's caption, unless a message is being edited: then
    // the text belongs to that message. With "Привет" in the field the editor opens with "Привет",
    // but during an edit with an empty caption.
    dialogs.openPhoto(id, edited ? '' : text);
  };

  return (
    <section className={css.staged}>
      <div className={css.head}>
        <h3>Вложения к отправке ({staged.length})</h3>
        <Button look="plain" size="small" onClick={transfers.clearStagedAttachments}>
          Очистить все
        </Button>
      </div>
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
      <PhotoEditorDialog conversation={conversation} />
    </section>
  );
}

interface StagedFileProps {
  entry: StagedAttachment;
  look: StagedFilesLook;
  onEdit: () => void;
  onRemove: () => void;
}

function StagedFile({ entry, look, onEdit, onRemove }: StagedFileProps) {
  const { file, isImage } = entry;
  // The computed key turns the layout's marker into an attribute, for example
  // `data-qel-edit-pending-photo="true"`. Both kinds of button share these attributes.
  const editAttributes = { [look.editPhotoMarker]: 'true', title: EDIT_PHOTO, onClick: onEdit };
  // A card in the row has room for a button with a word, a line in the column only for an icon.
  // The element is built for every file but placed only where the checks below allow it.
  const editButton =
    look.direction === 'row' ? (
      <Button {...editAttributes} look="plain" size="small" icon={Pencil} className={css.edit} aria-label={EDIT_PHOTO}>
        Редактировать
      </Button>
    ) : (
      <IconButton {...editAttributes} icon={Pencil} size={look.buttonSize} label={EDIT_PHOTO} />
    );

  // The edit button needs both an image and a file that `isEditablePhoto` accepts; the remove
  // button is there for every file.
  return (
    <WhenSeen className={css.file}>
      <span className={css.view}>
        <StagedPreview entry={entry} />
      </span>
      <b title={file.name}>
        <OneLine isFileName text={file.name} />
      </b>
      <small>{look.formatSize(file.size)}</small>
      <span className={css.end}>
        {isImage && isEditablePhoto(file) && editButton}
        <IconButton icon={X} size={look.buttonSize} label="Убрать вложение" onClick={onRemove} />
      </span>
    </WhenSeen>
  );
}
