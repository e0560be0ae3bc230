/*
 * Draws the sheet in which a new group or voice channel gets its type, its name and its first
 * friends. The component keeps no state of its own: the name, the type, the chosen friends and the
 * busy flag live in `creation.form`, while `creation` itself says whether the sheet is open or
 * locked. One table of wording per layout settles the texts, the order of the fields and what
 * Enter does, so both layouts share the same JSX. Every submission passes through the form's
 * `onSubmit`, which hands over to `form.createGroupRoom`.
 */
import { Hash, Pencil, Sparkles, Volume2 } from 'lucide-react';
import { type FormEvent, type KeyboardEvent, useId } from 'react';
import type { Layout } from '../core/layoutChoice';
import { FriendPicker } from '../people/FriendPicker';
import { FieldLabel } from '../widgets/fields/FieldLabel';
import { Segments } from '../widgets/fields/Segments';
import { TextField } from '../widgets/fields/TextField';
import { Button } from '../widgets/kit/Button';
import { EmojiIcon } from '../widgets/kit/EmojiIcon';
import { Icon } from '../widgets/kit/Icon';
import { PrimaryBtn } from '../widgets/kit/PrimaryBtn';
import { Sheet } from '../widgets/panels/Sheet';
import { useForLayout } from '../widgets/session/SessionProvider';
import css from './CreateRoomSheet.module.css';
import type { GroupType } from './useCreateRoomForm';
import type { RoomCreation } from './useRoomCreation';

/**
 * The texts that change when the other type is chosen. The whole set is swapped at once by looking
 * up `form.type`.
 */
interface TypeWording {
  /** In the choice of types. */
  type: string;
  /** Above the field; otherwise the placeholder names it. */
  label?: string;
  placeholder: string;
  note?: string;
  submit: string;
}

/**
 * Each type's texts sit under the type's own key, so `wording[form.type]` finds them. A type added
 * to `GroupType` doesn't compile until both layouts have words for it.
 */
interface CreateRoomWording extends Record<GroupType, TypeWording> {
  title: string;
  /**
   * Without this text the foot has no cancel button.
   */
  cancel?: string;
  /**
   * Without this text the button keeps its usual words while the form is busy.
   */
  submitting?: string;
  typeLabel?: string;
  friends(chosenCount: number): string;
  filtersFriends: boolean;
  typeComesFirst: boolean;
  /** Otherwise Enter only closes a phone's keyboard: friends may be chosen next. */
  enterSubmits: boolean;
}

const WORDING: Record<Layout, CreateRoomWording> = {
  compact: {
    title: 'Новый канал',
    submitting: 'Создание…',
    text: { type: 'Текстовый', placeholder: 'Название канала', submit: 'Создать' },
    voice: { type: 'Голосовой', placeholder: 'Название канала', submit: 'Создать' },
    // A count of 0 is falsy, so nobody chosen reads "(необязательно)", and three friends read
    // "(3)".
    friends: (chosenCount) => `Пригласить друзей (${chosenCount || 'необязательно'})`,
    filtersFriends: false,
    typeComesFirst: false,
    enterSubmits: false,
  },
  wide: {
    title: 'Создать группу или канал',
    cancel: 'Отмена',
    typeLabel: 'Тип',
    text: {
      type: 'Группа',
      label: 'Название группы',
      placeholder: 'Например: Рабочая группа',
      note: 'Группа сразу станет доступна в общем списке чатов.',
      submit: 'Создать группу',
    },
    voice: {
      type: 'Голосовой канал',
      label: 'Название канала',
      placeholder: 'Например: Голосовая комната',
      note: 'Канал сразу станет доступен в общем списке чатов.',
      submit: 'Создать канал',
    },
    friends: () => 'Пригласить друзей сразу (необязательно)',
    filtersFriends: true,
    typeComesFirst: true,
    enterSubmits: true,
  },
};

/** Creates a group or a voice channel. */
export function CreateRoomSheet({ creation }: { creation: RoomCreation }) {
  const { isOpen, isLocked, close, form } = creation;
  // The submit button is drawn in the sheet's foot, outside the form element. This id, given to
  // both, is what makes the button submit the form.
  const formId = useId();
  const nameId = useId();
  const wording = useForLayout(WORDING);
  const { label, placeholder, note, submit } = wording[form.type];

  // Without `preventDefault` the browser would submit the form itself and load a page. The promise
  // isn't awaited here, so progress shows only through `form.busy`.
  const create = (event: FormEvent) => {
    event.preventDefault();
    void form.createGroupRoom();
  };
  // An Enter that confirms a word in an input method is let through, since it belongs to the
  // composition. Any other Enter would submit the form, so its default is stopped, and taking the
  // focus away closes the keyboard.
  const closeKeyboard = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    event.currentTarget.blur();
  };

  // Built once and placed either before or after the name, as `typeComesFirst` says.
  const types = (
    <div>
      {wording.typeLabel && <p className={css.label}>{wording.typeLabel}</p>}
      <Segments
        label="Тип"
        className={css.types}
        segments={[
          { value: 'text', label: wording.text.type, icon: Hash },
          { value: 'voice', label: wording.voice.type, icon: Volume2 },
        ]}
        value={form.type}
        onChange={form.setType}
      />
    </div>
  );

  // The name field always has an accessible name: the visible label where the wording has one,
  // otherwise the placeholder as `aria-label`, with a pencil in front.
  return (
    <Sheet
      open={isOpen}
      onClose={close}
      title={wording.title}
      locked={isLocked}
      foot={
        <>
          {wording.cancel && <Button onClick={close}>{wording.cancel}</Button>}
          <PrimaryBtn type="submit" form={formId} busy={form.busy} disabled={!form.hasName}>
            {(form.busy && wording.submitting) || submit}
          </PrimaryBtn>
        </>
      }
    >
      <form id={formId} className={css.form} onSubmit={create}>
        {wording.typeComesFirst && types}
        <div>
          {label && <FieldLabel htmlFor={nameId}>{label}</FieldLabel>}
          <TextField
            id={nameId}
            autoFocus
            dir="auto"
            autoComplete="off"
            autoCapitalize="sentences"
            enterKeyHint="done"
            placeholder={placeholder}
            aria-label={label ? undefined : placeholder}
            prefix={!label && <Icon of={Pencil} size={20} />}
            value={form.name}
            onChange={form.setName}
            onKeyDown={wording.enterSubmits ? undefined : closeKeyboard}
          />
        </div>
        {!wording.typeComesFirst && types}
        <FriendPicker
          legend={wording.friends(form.friendIds.length)}
          hasFilter={wording.filtersFriends}
          chosenIds={form.friendIds}
          onToggle={form.toggleFriend}
        />
        {note && (
          <p className={css.note}>
            <EmojiIcon text="✨ " icon={Sparkles} />
            {note}
          </p>
        )}
      </form>
    </Sheet>
  );
}
