/** Mutes and quiet hours, shared by chats and spaces. The keys of the results are column names. */
import { type Fields, flag, integer, optionalText, optionalTime } from '../core/input.ts';

const LAST_MINUTE_OF_DAY = 24 * 60 - 1;
/** One bit per weekday. */
const ALL_DAYS = 0b1111111;

export type Preferences = Record<string, string | number | null>;

export function readMute(body: Fields): Preferences {
  if (body.muted === undefined && body.mutedUntil === undefined) return {};
  const muted = flag(body, 'muted', true);
  // Without a time the mute never ends.
  return { muted: muted ? 1 : 0, mutedUntil: muted ? (optionalTime(body, 'mutedUntil') ?? null) : null };
}

/** Quiet hours consist of four fields; four nulls turn them off. */
export function readQuietHours(body: Fields): Preferences {
  if (body.dndDays === undefined) return {};
  if (body.dndDays === null) {
    return { dndDays: null, dndFromMinutes: null, dndToMinutes: null, dndTimezone: null };
  }
  return {
    dndDays: integer(body, 'dndDays', { min: 0, max: ALL_DAYS }),
    dndFromMinutes: integer(body, 'dndFromMinutes', { max: LAST_MINUTE_OF_DAY }),
    dndToMinutes: integer(body, 'dndToMinutes', { max: LAST_MINUTE_OF_DAY }),
    dndTimezone: optionalText(body, 'dndTimezone', { max: 100 }) ?? null,
  };
}
