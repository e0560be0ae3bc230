import { useToday } from '../../widgets/format/useToday';
import { formatDateSeparator } from '../list/days';

/** "Сегодня", "Вчера" or "5 марта", above the first message of each day. */
export function DaySeparator({ time, className }: { time: number; className: string | undefined }) {
  return <div className={className}>{formatDateSeparator(time, useToday())}</div>;
}
