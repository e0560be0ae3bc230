/*
 * Shows a status in the font and colour that `style` names. With `onEdit` it is a button, and an
 * empty status becomes an invitation to add one; without it the text is a plain paragraph.
 */
import { Sparkles } from 'lucide-react';
import { excerpt } from '../../core/tools/excerpt';
import { Icon } from '../../widgets/kit/Icon';
import { MAX_STATUS_LENGTH } from '../customiser/statusText';
import { getStatusColor, getStatusFont } from '../style/lookups';
import type { ProfileStyle } from '../style/profileStyle';
import css from './CardStatus.module.css';
import { StatusText } from './StatusText';

interface CardStatusProps {
  text: string;
  style: ProfileStyle;
  /**
   * This alone decides whether the status can be edited. Read-only callers must pass undefined.
   */
  onEdit: (() => void) | undefined;
}

export function CardStatus({ text, style, onEdit }: CardStatusProps) {
  // The server takes longer ones than the customiser lets anybody write.
  const status = (
    <StatusText
      text={excerpt(text, MAX_STATUS_LENGTH)}
      font={getStatusFont(style.statusFontId)}
      color={getStatusColor(style.statusColorId)}
      data-qel-status="true"
    />
  );

  if (onEdit)
    return text ? (
      <button type="button" className={css.status} onClick={onEdit}>
        {status}
      </button>
    ) : (
      <button type="button" className={css.add} onClick={onEdit}>
        <Icon of={Sparkles} size={12} />
        Добавить статус и стиль...
      </button>
    );
  // Comes after the editing branch, because the invitation there is needed just when the text is
  // empty.
  if (!text) return null;
  return <p className={css.status}>{status}</p>;
}
