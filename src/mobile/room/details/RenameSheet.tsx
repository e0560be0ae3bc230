/*
 * Lets the user edit a group's name in a sheet and submits it from the button or the Enter key.
 * Both go through `save`, which closes the sheet only after the rename succeeded. On failure the
 * sheet stays open with the typed text in place.
 */
import { useState } from 'react';
import type { Room } from '../../../../protocol/records';
import type { RoomActions } from '../../../chat/actions/roomActions';
import { haptic } from '../../../core/native/haptic';
import { TextField } from '../../../widgets/fields/TextField';
import { PrimaryBtn } from '../../../widgets/kit/PrimaryBtn';
import { showNotice } from '../../../widgets/notices/notices';
import { useAction } from '../../../widgets/notices/useAction';
import { Sheet } from '../../../widgets/panels/Sheet';

interface RenameSheetProps {
  room: Room;
  roomActions: RoomActions;
  onClose: () => void;
}

export function RenameSheet({ room, roomActions, onClose }: RenameSheetProps) {
  // An empty `name` falls back to the display name too, which `??` wouldn't do.
  const storedName = room.name || room.displayName;
  // Read once, when the sheet is mounted. A room that changes its name later doesn't overwrite
  // what is being typed.
  const [name, setName] = useState(storedName);
  const { busy, attempt } = useAction();

  const save = async () => {
    // Enter reaches this without passing the button, so blank names and a second submit during a
    // running one are stopped here. Trimming only serves the test; the name is handed over as
    // typed.
    if (!name.trim() || busy) return;
    haptic();
    const isRenamed = await attempt(async () => {
      await roomActions.submitRoomRename(name);
      showNotice('Название группы обновлено', 'success');
    }, 'Ошибка переименования');
    if (isRenamed) onClose();
  };

  return (
    <Sheet
      open
      onClose={onClose}
      title="Переименовать"
      foot={
        <PrimaryBtn size="large" busy={busy} onClick={save}>
          Сохранить
        </PrimaryBtn>
      }
    >
      <TextField
        autoFocus
        autoCapitalize="sentences"
        placeholder="Новое название"
        aria-label="Новое название"
        enterKeyHint="done"
        readOnly={busy}
        value={name}
        data-qel-stored={storedName}
        onChange={setName}
        onEnter={save}
      />
    </Sheet>
  );
}
