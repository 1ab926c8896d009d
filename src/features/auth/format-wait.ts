/** Formats a waiting time: "2:05" below an hour, "1 ч 30 мин" from then on. */
export function formatWait(seconds: number): string {
  const wholeSeconds = Math.max(0, Math.ceil(seconds));
  if (wholeSeconds < 3600)
    return `${Math.floor(wholeSeconds / 60)}:${String(wholeSeconds % 60).padStart(2, '0')}`;
  const minutes = Math.ceil(wholeSeconds / 60);
  return `${Math.floor(minutes / 60)} ч ${minutes % 60} мин`;
}
