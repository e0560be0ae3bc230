/** From midnight to midnight of the person's own calendar: some days last 23 hours. */
interface Day {
  start: number;
  end: number;
}

export function dayOf(time: number): Day {
  return { start: midnight(time, 0), end: midnight(time, 1) };
}

export function isWithin(time: number, { start, end }: Day): boolean {
  return time >= start && time < end;
}

// Creating a formatter costs more than a hundred uses.
const dayAndMonth = new Intl.DateTimeFormat('ru-RU', { day: 'numeric', month: 'long' });
const withYear = new Intl.DateTimeFormat('ru-RU', { day: 'numeric', month: 'long', year: 'numeric' });

/** What stands above the first message of a day. */
export function formatDateSeparator(time: number, now: number): string {
  if (isWithin(time, dayOf(now))) return 'Сегодня';
  if (isWithin(time, { start: midnight(now, -1), end: midnight(now, 0) })) return 'Вчера';
  const isThisYear = new Date(time).getFullYear() === new Date(now).getFullYear();
  return (isThisYear ? dayAndMonth : withYear).format(time);
}

function midnight(time: number, daysLater: number): number {
  const date = new Date(time);
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + daysLater).getTime();
}
