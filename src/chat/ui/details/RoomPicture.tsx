import { Camera } from 'lucide-react';
import type { Room } from '../../../../protocol/records';
import { FramedAvatar } from '../../../widgets/avatar/FramedAvatar';
import { avatarOfRoom } from '../../../widgets/avatar/RoomAvatar';
import { Icon } from '../../../widgets/kit/Icon';
import css from './RoomPicture.module.css';

interface RoomPictureProps {
  room: Room;
  size: number;
  /** Makes the picture a button. */
  onClick?: () => void;
  changeLabel: string;
  /** Shows the camera button. */
  onChange?: () => void;
}

/** The large avatar at the top of a room's details. */
export function RoomPicture({ room, size, onClick, changeLabel, onChange }: RoomPictureProps) {
  return (
    <span className={css.picture}>
      <FramedAvatar {...avatarOfRoom(room)} size={size} glow moves onClick={onClick} />
      {onChange && (
        <button type="button" className={css.camera} aria-label={changeLabel} title={changeLabel} onClick={onChange}>
          <Icon of={Camera} size={16} />
        </button>
      )}
    </span>
  );
}
