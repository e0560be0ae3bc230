import { Sparkles } from 'lucide-react';
import { LongText } from '../../widgets/format/LongText';
import { Icon } from '../../widgets/kit/Icon';
import { getStatusColor, getStatusFont } from '../style/lookups';
import type { ProfileStyle } from '../style/profileStyle';
import css from './CardStatus.module.css';
import { StatusText } from './StatusText';

interface CardStatusProps {
  text: string;
  style: ProfileStyle;
  onEdit: (() => void) | undefined;
}

export function CardStatus({ text, style, onEdit }: CardStatusProps) {
  const styled = (shown: string) => (
    <StatusText
      text={shown}
      font={getStatusFont(style.statusFontId)}
      color={getStatusColor(style.statusColorId)}
      data-qel-status="true"
    />
  );

  if (onEdit)
    return text ? (
      <button type="button" className={css.status} onClick={onEdit}>
        {styled(text)}
      </button>
    ) : (
      <button type="button" className={css.add} onClick={onEdit}>
        <Icon of={Sparkles} size={12} />
        Добавить статус и стиль...
      </button>
    );
  if (!text) return null;
  return (
    <p className={css.status}>
      <LongText text={text} render={(whole, { start, end }) => styled(whole.slice(start, end))} />
    </p>
  );
}
