import { Camera } from 'lucide-react';
import { type ChangeEvent, useRef } from 'react';
import type { OwnUser } from '../../protocol/records';
import { Avatar } from '../widgets/avatar/Avatar';
import { Button } from '../widgets/kit/Button';
import css from './AvatarPicker.module.css';

interface AvatarPickerProps {
  user: OwnUser;
  /** Off where a card above shows the picture already. */
  showsPicture?: boolean;
  uploading: boolean;
  onPick: (file: File) => void;
}

/** One's own picture, and the button that picks another. */
export function AvatarPicker({ user, showsPicture = true, uploading, onPick }: AvatarPickerProps) {
  const picker = useRef<HTMLInputElement>(null);

  const pick = ({ currentTarget }: ChangeEvent<HTMLInputElement>) => {
    const file = currentTarget.files?.[0];
    currentTarget.value = ''; // so that the same file can be picked again
    if (file) onPick(file);
  };

  return (
    <div className={showsPicture ? css.picker : undefined}>
      {showsPicture && (
        <Avatar url={user.avatarUrl} name={user.displayName} frameId={user.profileStyle.frameId} size={96} />
      )}
      <Button icon={Camera} busy={uploading} onClick={() => picker.current?.click()}>
        {uploading ? 'Загрузка...' : 'Сменить фото'}
      </Button>
      <input ref={picker} type="file" accept="image/*,.gif" hidden aria-label="Фото профиля" onChange={pick} />
    </div>
  );
}
