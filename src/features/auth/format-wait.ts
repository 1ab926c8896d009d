/** Formats a waiting time: "2:05" below an hour, "1 ч 30 мин" from then on. */
export function formatWait(seconds: number): string {
  const whole = Math.max(0, Math.ceil(seconds));
  if (whole < 3600) return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
  const minutes = Math.ceil(whole / 60);
  return `${Math.floor(minutes / 60)} ч ${minutes % 60} мин`;
}
