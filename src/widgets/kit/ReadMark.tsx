import { Check, CheckCheck } from 'lucide-react';
import { EmojiIcon } from './EmojiIcon';

interface ReadMarkProps {
  isRead: boolean;
  /** Of a mark that is read. */
  tone?: 'text' | 'accent';
  /** What parts it from the words behind it when both are copied. */
  gap?: string;
}

/** Whether somebody has read an own message. */
export function ReadMark({ isRead, tone, gap = '' }: ReadMarkProps) {
  return isRead ? (
    <EmojiIcon text={`✓✓${gap}`} icon={CheckCheck} tone={tone} label="Прочитано" />
  ) : (
    <EmojiIcon text={`✓${gap}`} icon={Check} label="Отправлено" />
  );
}
