import { pluralWord } from './plural';
import type { SystemNoticePayload } from './types/messages';

const MINUTE_SECONDS = 60;
const HOUR_SECONDS = 3600;
export const DAY_SECONDS = 86_400;
const WEEK_SECONDS = 7 * DAY_SECONDS;
const MONTH_SECONDS = 30 * DAY_SECONDS;

/** Options of the auto-delete menu. */
export const AUTO_DELETE_PRESETS = [
  { seconds: DAY_SECONDS, label: '1 день' },
  { seconds: WEEK_SECONDS, label: '7 дней' },
  { seconds: MONTH_SECONDS, label: '1 месяц' },
];

function roundToMinutes(seconds: number): number {
  return Math.max(1, Math.round(seconds / MINUTE_SECONDS));
}

/** Formats a period in words, in the largest unit that divides it. */
export function formatAutoDeleteLabel(seconds: number): string {
  const formatCount = (n: number, one: string, few: string, many: string) =>
    `${n} ${pluralWord(n, one, few, many)}`;
  if (seconds % MONTH_SECONDS === 0)
    return formatCount(seconds / MONTH_SECONDS, 'месяц', 'месяца', 'месяцев');
  if (seconds % DAY_SECONDS === 0) return formatCount(seconds / DAY_SECONDS, 'день', 'дня', 'дней');
  if (seconds % HOUR_SECONDS === 0) return formatCount(seconds / HOUR_SECONDS, 'час', 'часа', 'часов');
  return formatCount(roundToMinutes(seconds), 'минута', 'минуты', 'минут');
}

/** Returns the few characters that fit on a chat's avatar, or null without a timer. */
export function autoDeleteBadgeLabel(seconds: number | null | undefined): string | null {
  if (!seconds) return null;
  if (seconds % MONTH_SECONDS === 0) return `${seconds / MONTH_SECONDS}м`;
  if (seconds % WEEK_SECONDS === 0) return `${seconds / WEEK_SECONDS}н`;
  if (seconds % DAY_SECONDS === 0) return `${seconds / DAY_SECONDS}д`;
  if (seconds % HOUR_SECONDS === 0) return `${seconds / HOUR_SECONDS}ч`;
  return `${roundToMinutes(seconds)}мин`;
}

export function autoDeleteNoticeText(payload: SystemNoticePayload, ownUserId: string | null): string {
  const period = payload.autoDeleteSeconds ? formatAutoDeleteLabel(payload.autoDeleteSeconds) : null;
  if (ownUserId && ownUserId === payload.actorUserId) {
    return period
      ? `Вы включили автоудаление сообщений через ${period}`
      : 'Вы отключили автоудаление сообщений';
  }
  if (payload.message) return payload.message;
  return period ? `Включено автоудаление сообщений через ${period}` : 'Автоудаление сообщений отключено';
}
