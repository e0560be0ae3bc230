import { type NounForms, pluralForm } from './plural';

const MINUTE_MS = 60_000;
const MINUTES: NounForms = ['минуту', 'минуты', 'минут'];
const HOURS: NounForms = ['час', 'часа', 'часов'];
const DAYS: NounForms = ['день', 'дня', 'дней'];

/** The short time of a message or a list row: "09:05" today, "05.03" on any other day, nothing without a time. */
export function formatListTime(time: number | null | undefined, now = Date.now()): string {
  if (!time) return '';
  const date = new Date(time);
  return isSameDay(date, new Date(now)) ? clockTime(date) : dayAndMonth(date);
}

/** "05.03, 09:05", or nothing without a time. */
export function formatDateTime(time: number | null | undefined): string {
  if (!time) return '';
  const date = new Date(time);
  return `${dayAndMonth(date)}, ${clockTime(date)}`;
}

/** "09:05", whatever the day; nothing without a time. */
export function formatClockTime(time: number | null | undefined): string {
  return time ? clockTime(new Date(time)) : '';
}

/** "05:07", from one hour on "1:00:05". */
export function formatDuration(seconds: number): string {
  const whole = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0;
  const hours = Math.floor(whole / 3600);
  const rest = `${twoDigits(Math.floor(whole / 60) % 60)}:${twoDigits(whole % 60)}`;
  return hours > 0 ? `${hours}:${rest}` : rest;
}

/** A position in a note or a track: "1:05", "62:05", and "0:00" for what isn't known. */
export function formatMediaSec(seconds: number): string {
  const whole = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0;
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

/** A call's timer never turns into hours: "62:05". */
export function formatCallDuration(seconds: number): string {
  return `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(seconds % 60)}`;
}

/** The presence line of a direct chat. */
export function formatLastSeen(time: number | null | undefined, online: boolean, now = Date.now()): string {
  if (online) return 'в сети';
  if (!time || time < 0) return 'не в сети';
  // The other device's clock may run ahead of this one.
  if (time > now) return 'в сети';

  const minutes = Math.floor((now - time) / MINUTE_MS);
  const hours = Math.floor(minutes / 60);
  const days = Math.floor(hours / 24);
  if (minutes < 1) return 'был(а) только что';
  if (minutes < 60) return ago(minutes, MINUTES);
  if (hours < 24) return ago(hours, HOURS);

  const date = new Date(time);
  const yesterday = new Date(now);
  yesterday.setDate(yesterday.getDate() - 1);
  if (isSameDay(date, yesterday)) return `был(а) вчера в ${clockTime(date)}`;
  if (days < 7) return ago(days, DAYS);
  return `был(а) ${dayAndMonth(date)}.${date.getFullYear()}`;
}

function ago(count: number, forms: NounForms): string {
  return `был(а) ${count} ${pluralForm(count, forms)} назад`;
}

function isSameDay(a: Date, b: Date): boolean {
  return a.toDateString() === b.toDateString();
}

function clockTime(date: Date): string {
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}

function dayAndMonth(date: Date): string {
  return `${twoDigits(date.getDate())}.${twoDigits(date.getMonth() + 1)}`;
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}
