/** Mutes and quiet hours, shared by chats and spaces. The keys of the results are column names. */
import { type Fields, flag, integer, optionalText, optionalTime } from '../core/input.ts';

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
    dndDays: integer(body, 'dndDays', { min: 0, max: 127 }),
    dndFromMinutes: integer(body, 'dndFromMinutes', { max: 1439 }),
    dndToMinutes: integer(body, 'dndToMinutes', { max: 1439 }),
    dndTimezone: optionalText(body, 'dndTimezone', { max: 100 }) ?? null,
  };
}
