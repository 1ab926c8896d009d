import { serverNow } from '@/core/clock';
import { pluralWord } from './plural';
import type { PresenceStatus } from './types/people';

/* How times and dates are displayed throughout the app, in the device's time zone. */

/** Genitive forms, as used in dates. */
export const MONTHS = [
  'января',
  'февраля',
  'марта',
  'апреля',
  'мая',
  'июня',
  'июля',
  'августа',
  'сентября',
  'октября',
  'ноября',
  'декабря',
];

const twoDigits = (value: number) => String(value).padStart(2, '0');
const dayAndMonth = (date: Date) => `${twoDigits(date.getDate())}.${twoDigits(date.getMonth() + 1)}`;
const shortYear = (date: Date) => twoDigits(date.getFullYear() % 100);
const formatTime = (date: Date) => `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
const isThisYear = (date: Date) => date.getFullYear() === new Date(serverNow()).getFullYear();

function getElapsedTime(time: string, now = serverNow()) {
  const minutes = Math.floor((now - new Date(time).getTime()) / 60_000);
  const hours = Math.floor(minutes / 60);
  return { minutes, hours, days: Math.floor(hours / 24) };
}

export function isSameCalendarDay(first: string, second: string): boolean {
  return new Date(first).toDateString() === new Date(second).toDateString();
}

export function formatClockTime(time: string): string {
  return formatTime(new Date(time));
}

export function formatDateTime(time: string): string {
  const date = new Date(time);
  return `${dayAndMonth(date)}.${date.getFullYear()}, ${formatTime(date)}`;
}

/** Formats the time that precedes messages copied as text. */
export function formatCopyTimestamp(time: string): string {
  const date = new Date(time);
  return `[${dayAndMonth(date)}, ${formatTime(date)}]`;
}

export function formatDateSeparator(time: string): string {
  const date = new Date(time);
  const day = `${date.getDate()} ${MONTHS[date.getMonth()]}`;
  return isThisYear(date) ? day : `${day} ${date.getFullYear()} г.`;
}

/** Formats when a message was read. Includes the date unless it is today. */
export function formatReadTime(time: string): string {
  const at = `в ${formatClockTime(time)}`;
  return isSameCalendarDay(time, new Date(serverNow()).toISOString())
    ? at
    : `${formatDateSeparator(time)} ${at}`;
}

export function formatConversationListTime(time: string | null | undefined, today = Date.now()): string {
  if (!time) return '';
  const date = new Date(time);
  if (date.toDateString() === new Date(today).toDateString()) return formatTime(date);
  return isThisYear(date) ? dayAndMonth(date) : `${dayAndMonth(date)}.${shortYear(date)}`;
}

export function formatListTimestamp(time: string | null | undefined): string {
  if (!time) return '';
  const { minutes, hours, days } = getElapsedTime(time);
  if (minutes < 1) return 'сейчас';
  if (minutes < 60) return `${minutes} мин`;
  if (hours < 24) return `${hours} ч`;
  if (days === 1) return 'вчера';
  if (days < 7) return `${days} дн`;
  return dayAndMonth(new Date(time));
}

/** Returns the calendar day of a date-only string or the local day of a time, or null for an invalid date. */
function parseBirthday(text: string): Date | null {
  const parts = /^(\d{4})-(\d{2})-(\d{2})$/.exec(text);
  if (!parts) {
    const date = new Date(text);
    return Number.isNaN(date.getTime()) ? null : date;
  }
  const [year, month, day] = parts.slice(1).map(Number) as [number, number, number];
  const date = new Date(2000, 0, 1);
  date.setFullYear(year, month - 1, day);
  // Otherwise 31 February would become a day in March.
  return date.getMonth() === month - 1 && date.getDate() === day ? date : null;
}

export function formatBirthday(text: string): string {
  const date = parseBirthday(text);
  if (!date) return text;
  const today = new Date(serverNow());
  const isBeforeBirthday =
    today.getMonth() < date.getMonth() ||
    (today.getMonth() === date.getMonth() && today.getDate() < date.getDate());
  const age = today.getFullYear() - date.getFullYear() - (isBeforeBirthday ? 1 : 0);
  const years = pluralWord(age, 'год', 'года', 'лет');
  return `${date.getDate()} ${MONTHS[date.getMonth()]} ${date.getFullYear()} (${age} ${years})`;
}

/** `monthIndex` starts at 0. */
export function formatBirthdayFromParts(day: number, monthIndex: number, year?: number | null): string {
  if (!year) return `${day} ${MONTHS[monthIndex]}`;
  return formatBirthday(`${String(year).padStart(4, '0')}-${twoDigits(monthIndex + 1)}-${twoDigits(day)}`);
}

// Presence

export function formatLastSeen(time: string): string {
  const text = formatListTimestamp(time);
  const isDuration = /^\d+ /.test(text); // and neither a date nor "вчера"
  return isDuration ? `${text} назад` : text;
}

export function formatPresenceText(presence: PresenceStatus, capitalise = false): string {
  const text = presenceText(presence);
  return capitalise ? text[0]!.toUpperCase() + text.slice(1) : text;
}

function presenceText({ isOnline, lastSeenAt, lastSeenApprox }: PresenceStatus): string {
  if (isOnline) return 'в сети';
  if (lastSeenAt) return `был(а) в сети ${formatLastSeen(lastSeenAt)}`;
  if (lastSeenApprox) return lastSeenApprox === 'recently' ? 'был(а) недавно' : 'был(а) давно';
  return 'не в сети';
}

/** For contact rows. `icon` requests a small clock before the text. */
export function formatPresenceCompact(
  lastSeenAt: string | null | undefined,
  now?: number,
): {
  icon: boolean;
  text: string;
} {
  if (!lastSeenAt) return { icon: false, text: '' };
  const { minutes, hours, days } = getElapsedTime(lastSeenAt, now);
  if (minutes < 1) return { icon: true, text: 'сейчас' };
  if (minutes < 60) return { icon: true, text: `${minutes}м` };
  if (hours < 24) return { icon: true, text: `${hours}ч` };
  if (days === 1) return { icon: true, text: '1д' };
  const date = new Date(lastSeenAt);
  return {
    icon: false,
    text: isThisYear(date) ? dayAndMonth(date) : `${dayAndMonth(date)}.${shortYear(date)}`,
  };
}
