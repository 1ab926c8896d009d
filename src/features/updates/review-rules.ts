const DAY_MS = 24 * 60 * 60 * 1000;
const MIN_AGE_DAYS = 14;
/** Period in which active days count, and the interval between two prompts. */
const WINDOW_DAYS = 30;
const MIN_ACTIVE_DAYS = 7;
/** Users who were active on `FREQUENT_ACTIVE_DAYS` of these days are prompted again after this interval. */
const FREQUENT_WINDOW_DAYS = 14;
const FREQUENT_ACTIVE_DAYS = 8;

/** Stored on the device to decide when to ask for a rating. */
export interface ReviewPromptState {
  firstSeenAt: number;
  lastPromptAt: number | null;
  /** YYYY-MM-DD in UTC, ascending, none older than a month. */
  activeDays: string[];
  submitted: boolean;
}

export const createReviewState = (now: number): ReviewPromptState => ({
  firstSeenAt: now,
  lastPromptAt: null,
  activeDays: [],
  submitted: false,
});

/** Resets damaged fields one by one. Returns null if there is no record at all. */
export function parseReviewState(text: string | null, now: number): ReviewPromptState | null {
  try {
    const stored = JSON.parse(text ?? 'null');
    if (!stored) return null;
    const { firstSeenAt, lastPromptAt, activeDays, submitted } = stored;
    return {
      firstSeenAt: typeof firstSeenAt === 'number' ? firstSeenAt : now,
      lastPromptAt: typeof lastPromptAt === 'number' ? lastPromptAt : null,
      activeDays: Array.isArray(activeDays) ? activeDays.filter((day) => typeof day === 'string') : [],
      submitted: submitted === true,
    };
  } catch {
    return null;
  }
}

const formatDay = (time: number) => new Date(time).toISOString().slice(0, 10);

export function addActiveDay(record: ReviewPromptState, now: number): ReviewPromptState {
  const oldestDay = formatDay(now - WINDOW_DAYS * DAY_MS);
  const days = new Set([...record.activeDays, formatDay(now)]);
  return { ...record, activeDays: [...days].filter((day) => day >= oldestDay).sort() };
}

/** Allows a prompt after two weeks, then at intervals that are shorter for frequent users. */
export function shouldPromptReview(
  { firstSeenAt, lastPromptAt, activeDays, submitted }: ReviewPromptState,
  now: number,
) {
  if (submitted || activeDays.length < MIN_ACTIVE_DAYS) return false;
  if (now - firstSeenAt < MIN_AGE_DAYS * DAY_MS) return false;
  const frequentSince = formatDay(now - FREQUENT_WINDOW_DAYS * DAY_MS);
  const isFrequent = activeDays.filter((day) => day >= frequentSince).length >= FREQUENT_ACTIVE_DAYS;
  const intervalDays = isFrequent ? FREQUENT_WINDOW_DAYS : WINDOW_DAYS;
  return lastPromptAt === null || now - lastPromptAt >= intervalDays * DAY_MS;
}
