import { Hash, Sparkles, Volume2 } from 'lucide-react';
import { type FormEvent, useId, useState } from 'react';
import { excerpt } from '../../core/tools/excerpt';
import { type GroupType, type InvitationResult, useCreateRoomForm } from '../../rooms/useCreateRoomForm';
import { FieldLabel } from '../../widgets/fields/FieldLabel';
import { type Segment, Segments } from '../../widgets/fields/Segments';
import { TextField } from '../../widgets/fields/TextField';
import { Button } from '../../widgets/kit/Button';
import { EmojiIcon } from '../../widgets/kit/EmojiIcon';
import { showNotice } from '../../widgets/notices/notices';
import { Dialog } from '../../widgets/panels/Dialog';
import { useFrame } from '../frame';
import { FriendPicker } from '../friends/FriendPicker';
import css from './CreateRoomDialog.module.css';

const TYPES: Segment<GroupType>[] = [
  { value: 'text', label: 'Группа', icon: Hash },
  { value: 'voice', label: 'Голосовой канал', icon: Volume2 },
];

const WORDING = {
  text: {
    label: 'Название группы',
    placeholder: 'Например: Рабочая группа',
    note: 'Группа сразу станет доступна в общем списке чатов.',
    submit: 'Создать группу',
  },
  voice: {
    label: 'Название канала',
    placeholder: 'Например: Голосовая комната',
    note: 'Канал сразу станет доступен в общем списке чатов.',
    submit: 'Создать канал',
  },
} satisfies Record<GroupType, Record<string, string>>;

/** The dialog's state. It outlives the dialog: a typed name is kept, and invitations go on after closing. */
export function useCreateRoomDialog() {
  const { go, showSidebarNotice } = useFrame();
  const [isOpen, setOpen] = useState(false);
  const close = () => setOpen(false);

  const reportInvitations = ({ room, invitedCount, notInvited }: InvitationResult) => {
    const roomName = excerpt(room.displayName);
    if (invitedCount > 0) showSidebarNotice(`В «${roomName}» приглашено друзей: ${invitedCount}`);
    const names = notInvited.map(({ displayName }) => displayName).join(', ');
    if (names) showNotice(`Не удалось пригласить в «${roomName}»: ${names}`, 'error');
  };
  const form = useCreateRoomForm({
    trimsName: false,
    opensBeforeInvitations: true,
    failure: { refused: 'Не удалось создать беседу', unreachable: 'Ошибка соединения при создании беседы' },
    onInvited: reportInvitations,
    onCreated: ({ id }) => {
      go({ kind: 'openRoom', roomId: id });
      close();
    },
  });

  const open = (type: GroupType) => {
    form.setType(type);
    form.clearFriends();
    setOpen(true);
  };
  return { isOpen, open, close, form };
}

export function CreateRoomDialog({ dialog }: { dialog: ReturnType<typeof useCreateRoomDialog> }) {
  const { isOpen, close, form } = dialog;
  const formId = useId();
  const nameId = useId();
  const wording = WORDING[form.type];

  const submit = (event: FormEvent) => {
    event.preventDefault();
    void form.createGroupRoom();
  };

  return (
    <Dialog
      open={isOpen}
      onClose={close}
      title="Создать группу или канал"
      foot={
        <>
          <Button onClick={close}>Отмена</Button>
          <Button type="submit" form={formId} look="primary" busy={form.busy} disabled={!form.hasName}>
            {wording.submit}
          </Button>
        </>
      }
    >
      <form id={formId} className={css.form} onSubmit={submit}>
        <div>
          <p className={css.label}>Тип</p>
          <Segments label="Тип" segments={TYPES} value={form.type} onChange={form.setType} />
        </div>
        <div>
          <FieldLabel htmlFor={nameId}>{wording.label}</FieldLabel>
          <TextField
            id={nameId}
            autoFocus
            required
            dir="auto"
            autoComplete="off"
            placeholder={wording.placeholder}
            value={form.name}
            onChange={form.setName}
          />
        </div>
        <FriendPicker chosenIds={form.friendIds} onToggle={form.toggleFriend} />
        <p className={css.note}>
          <EmojiIcon text="✨ " icon={Sparkles} />
          {wording.note}
        </p>
      </form>
    </Dialog>
  );
}
