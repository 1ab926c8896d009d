export interface NotificationRules {
  muted: boolean;
  /** ISO-8601; a mute without an end has none. */
  mutedUntil?: string | null;
  /** Bit 0 is Monday, bit 6 Sunday. */
  dndDays?: number | null;
  /** Minutes after midnight; the quiet time runs over midnight when it ends before it begins. */
  dndFromMinutes?: number | null;
  dndToMinutes?: number | null;
  dndTimezone?: string | null;
}

const WEEKDAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'];

function localTime(now: Date, timeZone: string) {
  const format = (zone: string) =>
    new Intl.DateTimeFormat('en-US', {
      timeZone: zone,
      weekday: 'short',
      hour: '2-digit',
      minute: '2-digit',
      hourCycle: 'h23',
    }).formatToParts(now);
  let parts: Intl.DateTimeFormatPart[];
  try {
    parts = format(timeZone);
  } catch {
    // A zone this device does not know.
    parts = format('UTC');
  }
  const part = (type: string) => parts.find((candidate) => candidate.type === type)?.value ?? '';
  return {
    day: WEEKDAYS.indexOf(part('weekday')),
    minutes: Number(part('hour')) * 60 + Number(part('minute')),
  };
}

function isQuietTime(rules: NotificationRules, now: Date): boolean {
  const { dndDays, dndFromMinutes: from, dndToMinutes: to } = rules;
  if (!dndDays || from === null || from === undefined || to === null || to === undefined) return false;
  const { day, minutes } = localTime(now, rules.dndTimezone || 'UTC');
  const isOn = (weekday: number) => (dndDays & (1 << (weekday % 7))) !== 0;
  if (from === to) return isOn(day);
  if (from < to) return isOn(day) && minutes >= from && minutes < to;
  // The morning belongs to the night that began the day before.
  return (isOn(day) && minutes >= from) || (isOn(day + 6) && minutes < to);
}

/** Whether a chat keeps silent at this moment. */
export function isSilenced(rules: NotificationRules, now = new Date()): boolean {
  const muteEnded = rules.mutedUntil ? Date.parse(rules.mutedUntil) <= now.getTime() : false;
  return (rules.muted && !muteEnded) || isQuietTime(rules, now);
}
