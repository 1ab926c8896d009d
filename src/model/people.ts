import { getActiveAccountScope } from '@/core/account-scope';
import { serverNow } from '@/core/clock';
import type { PresenceStatus } from '@/model/types/people';
import { autoDeleteNoticeText } from './auto-delete-labels';
import { describeCallNotice } from './calls';
import { foldForSearch } from './letters';
import { pluralWord } from './plural';
import type { SystemNoticePayload } from './types/messages';
import type { PersonRecord } from './types/people';

/*
 * How people, times and notices read everywhere in the app. Imports no store: the session and the
 * stores themselves name people too.
 */

/** As in a date. */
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

const AVATAR_COLORS = ['#FF6B6B', '#4ECDC4', '#FFB84C', '#9B59B6', '#2ECC71', '#3C9FFE'];

// Names and avatars

export function getDisplayName(person: PersonRecord): string {
  return person.displayName?.trim() || person.username?.trim() || person.email?.trim() || '';
}

/** The user's own name for the person, when there is one. */
export function resolveContactName(person: PersonRecord, alias?: string | null): string {
  return alias || getDisplayName(person);
}

/** The name, with the user name behind it where that says more. */
export function formatContactLabel(person: PersonRecord, alias?: string | null): string {
  const name = resolveContactName(person, alias);
  const handle = person.username?.trim();
  return handle && handle.toLowerCase() !== name.toLowerCase() ? `${name} (@${handle})` : name;
}

/** Below a name: the user name of whoever has one, then what else there is to say. */
export const lineBelowName = ({ username }: Omit<PersonRecord, 'id'>, more?: string | null) =>
  [username && `@${username}`, more].filter(Boolean).join(' · ');

/** What stands behind "@" when the person is mentioned. */
export function getMentionToken(person: Omit<PersonRecord, 'id'>): string {
  return person.username?.trim() || beforeAt(person.email ?? '');
}

function beforeAt(text: string): string {
  return text.split('@', 1)[0]!;
}

export function getProfileInitials(person: Omit<PersonRecord, 'id'>): string {
  const source = beforeAt(person.displayName?.trim() || person.email || '');
  const pieces = source.split(/[\s._-]+/).filter(Boolean);
  // By code points: half an emoji is no initial.
  const initials =
    pieces.length >= 2 ? pieces.slice(0, 2).map((piece) => [...piece][0]) : [...source].slice(0, 2);
  return initials.join('').toUpperCase();
}

let findDevicePhoto: (userId: string) => string | null = () => null;

/** The store of phone-book photos hands in its look-up when it loads. */
export function setDevicePhotoLookup(lookup: (userId: string) => string | null) {
  findDevicePhoto = lookup;
}

/** The photo of the phone-book entry that was matched to the person. */
export function getDeviceContactPhoto(userId: string | null | undefined): string | null {
  return userId ? findDevicePhoto(userId) : null;
}

export function resolveAvatarUri(person: PersonRecord, override?: string | null): string | null {
  return override ?? person.avatar ?? person.avatarUrl ?? getDeviceContactPhoto(person.id);
}

/** The colour behind the initials: the same for one id on every device. */
export function getAvatarColor(id: string): string {
  let hash = 0;
  for (let index = 0; index < id.length; index += 1) hash = (hash * 31 + id.charCodeAt(index)) | 0;
  return AVATAR_COLORS[Math.abs(hash) % AVATAR_COLORS.length]!;
}

// Search

/** Both made alike by `foldForSearch`. */
export function matchesNameWordPrefix(name: string, query: string): boolean {
  return name.startsWith(query) || name.split(/[\s._@-]+/).some((word) => word.startsWith(query));
}

/** 0 for a match in the alias, 1 in the name, 2 in the user name; null for none. */
export function rankPersonMatch(
  query: string,
  person: PersonRecord,
  alias?: string | null,
  matches: (name: string, query: string) => boolean = matchesNameWordPrefix,
): number | null {
  const wanted = foldForSearch(query);
  if (alias && matches(foldForSearch(alias), wanted)) return 0;
  if (matches(foldForSearch(getDisplayName(person)), wanted)) return 1;
  if (matches(foldForSearch(getMentionToken(person)), wanted)) return 2;
  return null;
}

// Times and dates, in the device's time zone

const twoDigits = (value: number) => String(value).padStart(2, '0');
const dayAndMonth = (date: Date) => `${twoDigits(date.getDate())}.${twoDigits(date.getMonth() + 1)}`;
const shortYear = (date: Date) => twoDigits(date.getFullYear() % 100);
const clock = (date: Date) => `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
const isThisYear = (date: Date) => date.getFullYear() === new Date(serverNow()).getFullYear();

function elapsed(time: string, now = serverNow()) {
  const minutes = Math.floor((now - new Date(time).getTime()) / 60_000);
  const hours = Math.floor(minutes / 60);
  return { minutes, hours, days: Math.floor(hours / 24) };
}

export function isSameCalendarDay(first: string, second: string): boolean {
  return new Date(first).toDateString() === new Date(second).toDateString();
}

export function formatClockTime(time: string): string {
  return clock(new Date(time));
}

export function formatDateTime(time: string): string {
  const date = new Date(time);
  return `${dayAndMonth(date)}.${date.getFullYear()}, ${clock(date)}`;
}

/** In front of messages copied as text. */
export function formatCopyTimestamp(time: string): string {
  const date = new Date(time);
  return `[${dayAndMonth(date)}, ${clock(date)}]`;
}

export function formatDateSeparator(time: string): string {
  const date = new Date(time);
  const day = `${date.getDate()} ${MONTHS[date.getMonth()]}`;
  return isThisYear(date) ? day : `${day} ${date.getFullYear()} г.`;
}

/** After "read": with the day unless it is today. */
export function formatReadTime(time: string): string {
  const at = `в ${formatClockTime(time)}`;
  return isSameCalendarDay(time, new Date(serverNow()).toISOString())
    ? at
    : `${formatDateSeparator(time)} ${at}`;
}

export function formatConversationListTime(time: string | null | undefined, today = Date.now()): string {
  if (!time) return '';
  const date = new Date(time);
  if (date.toDateString() === new Date(today).toDateString()) return clock(date);
  return isThisYear(date) ? dayAndMonth(date) : `${dayAndMonth(date)}.${shortYear(date)}`;
}

export function formatListTimestamp(time: string | null | undefined): string {
  if (!time) return '';
  const { minutes, hours, days } = elapsed(time);
  if (minutes < 1) return 'сейчас';
  if (minutes < 60) return `${minutes} мин`;
  if (hours < 24) return `${hours} ч`;
  if (days === 1) return 'вчера';
  if (days < 7) return `${days} дн`;
  return dayAndMonth(new Date(time));
}

/** The calendar day of a date-only text, or the local day of a time; null for no valid date. */
function parseBirthday(text: string): Date | null {
  const parts = /^(\d{4})-(\d{2})-(\d{2})$/.exec(text);
  if (!parts) {
    const date = new Date(text);
    return Number.isNaN(date.getTime()) ? null : date;
  }
  const [year, month, day] = parts.slice(1).map(Number) as [number, number, number];
  const date = new Date(2000, 0, 1);
  date.setFullYear(year, month - 1, day);
  // 31 February would otherwise become a day in March.
  return date.getMonth() === month - 1 && date.getDate() === day ? date : null;
}

export function formatBirthday(text: string): string {
  const date = parseBirthday(text);
  if (!date) return text;
  const today = new Date();
  const isBeforeBirthday =
    today.getMonth() < date.getMonth() ||
    (today.getMonth() === date.getMonth() && today.getDate() < date.getDate());
  const age = today.getFullYear() - date.getFullYear() - (isBeforeBirthday ? 1 : 0);
  const years = pluralWord(age, 'год', 'года', 'лет');
  return `${date.getDate()} ${MONTHS[date.getMonth()]} ${date.getFullYear()} (${age} ${years})`;
}

/** `monthIndex` counts from 0. */
export function formatBirthdayFromParts(day: number, monthIndex: number, year?: number | null): string {
  if (!year) return `${day} ${MONTHS[monthIndex]}`;
  return formatBirthday(`${String(year).padStart(4, '0')}-${twoDigits(monthIndex + 1)}-${twoDigits(day)}`);
}

// Presence

export function formatLastSeen(time: string): string {
  const text = formatListTimestamp(time);
  return !text || text === 'сейчас' || text === 'вчера' || text.includes('.') ? text : `${text} назад`;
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

/** For contact rows: `icon` asks for a small clock before the text. */
export function formatPresenceCompact(
  lastSeenAt: string | null | undefined,
  now?: number,
): {
  icon: boolean;
  text: string;
} {
  if (!lastSeenAt) return { icon: false, text: '' };
  const { minutes, hours, days } = elapsed(lastSeenAt, now);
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

// Notices

const NOTICE_TEXTS = new Map([
  ['ADDED_TO_GROUP', 'Вас добавили в группу'],
  ['REMOVED_FROM_GROUP', 'Вас удалили из группы'],
  ['ROLE_CHANGED', 'Роль участника изменена'],
  ['GROUP_METADATA_UPDATED', 'Название группы изменено'],
  ['INVITE_ACCEPTED', 'Пользователь зарегистрировался по вашему приглашению'],
  ['DEVICE_REGISTERED', 'Зарегистрировано новое устройство'],
  ['KEYS_UPDATED', 'Ключи безопасности обновлены'],
  ['SECURE_MESSAGING_ACTIVATED', 'Защищённые сообщения активированы'],
  ['SPACE_JOIN_REQUEST', 'Приглашение в пространство'],
  ['BOT_ACCESS_GRANTED', 'Вам открыли доступ к боту'],
  ['REPORT_DECIDED', 'Ваша жалоба рассмотрена'],
  ['PARENTAL_APPROVAL_REQUEST', 'Запрос родительского контроля'],
  ['PARENTAL_APPROVAL_DECIDED', 'Родитель ответил на запрос'],
  ['PARENTAL_LINKED', 'Аккаунт под родительским контролем'],
  ['PARENTAL_GUARDIAN_ADDED', 'С вами поделились родительским контролем'],
  ['PARENTAL_RELEASED', 'Родительский контроль снят'],
  ['APP_UPDATE_RELEASED', 'Вышла новая версия приложения'],
]);

export function getSystemNoticeText(payload: SystemNoticePayload): string {
  if (payload.type === 'AUTO_DELETE_CHANGED') return autoDeleteNoticeText(payload, getActiveAccountScope());
  if (payload.type === 'CALL') return describeCallNotice(payload, getActiveAccountScope()).text;
  return payload.message || NOTICE_TEXTS.get(payload.type) || 'Новое системное уведомление';
}

const READINESS_TEXTS = new Map([
  ['READY', ''],
  [
    'NO_DEVICE',
    'Ещё не завершил(а) настройку защищённой переписки на своём устройстве — переписка станет доступна, как только это произойдёт',
  ],
  ['NO_PREKEYS', 'Временно недоступен(на) для новой переписки'],
  ['DELETED', 'Аккаунт удалён'],
]);

/** Why somebody cannot be written to yet; undefined for a reason this version does not know. */
export function getReadinessText(reason: string): string | undefined {
  return READINESS_TEXTS.get(reason);
}
