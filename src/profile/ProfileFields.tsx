/*
 * Shows three labelled inputs for a profile draft and keeps no text of its own: values come from
 * `draft`, and an edit goes out through `onChange`. The caller must store the new draft and pass
 * it back, or the typed text won't stay. Only the status has a length limit here, with a counter
 * beside its label.
 */
import { AtSign } from 'lucide-react';
import { useId } from 'react';
import { FieldLabel } from '../widgets/kit/FieldLabel';
import { Icon } from '../widgets/kit/Icon';
import { TextField } from '../widgets/kit/TextField';
import { MAX_STATUS_LENGTH, type ProfileDraft } from './profileDraft';

interface ProfileFieldsProps {
  draft: ProfileDraft;
  onChange: (draft: ProfileDraft) => void;
}

/** Name, username and status, for the caller's form. */
export function ProfileFields({ draft, onChange }: ProfileFieldsProps) {
  // A prefix for each rendered copy, so that labels find their own inputs when two forms share a
  // page.
  const id = useId();
  // Takes the field first and returns the handler for its text. `edit('username')('bc')` sends a
  // copy of the draft in which only `username` is changed, to `bc`; the given object stays as it
  // was.
  const edit = (field: keyof ProfileDraft) => (text: string) => onChange({ ...draft, [field]: text });

  return (
    <>
      <div>
        <FieldLabel htmlFor={`${id}-name`}>Имя (ник)</FieldLabel>
        <TextField
          id={`${id}-name`}
          placeholder="Ваше имя (ник)"
          autoComplete="nickname"
          value={draft.displayName}
          onChange={edit('displayName')}
          data-qel-customizer-displayname="true"
        />
      </div>
      <div>
        <FieldLabel htmlFor={`${id}-username`}>Уникальный @username</FieldLabel>
        <TextField
          id={`${id}-username`}
          placeholder="username"
          autoComplete="off"
          spellCheck={false}
          prefix={<Icon of={AtSign} size={20} />}
          value={draft.username}
          onChange={edit('username')}
          data-qel-customizer-username="true"
        />
      </div>
      <div>
        <FieldLabel htmlFor={`${id}-status`} action={<span>{`${draft.statusText.length}/${MAX_STATUS_LENGTH}`}</span>}>
          Текст статуса
        </FieldLabel>
        <TextField
          id={`${id}-status`}
          placeholder="Например: сейчас в пути..."
          autoCapitalize="sentences"
          maxLength={MAX_STATUS_LENGTH}
          value={draft.statusText}
          onChange={edit('statusText')}
        />
      </div>
    </>
  );
}
