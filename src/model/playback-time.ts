/** Formats as "0:07" or "12:34", and beyond an hour as "75:00". */
export function formatPlaybackTime(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds));
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

/** Formats the time of a possibly long video, with hours if there are any: "1:15:00". */
export function formatLongPlaybackTime(seconds: number): string {
  const hours = Math.floor(Math.max(0, seconds) / 3600);
  if (hours === 0) return formatPlaybackTime(seconds);
  return `${hours}:${formatPlaybackTime(seconds - hours * 3600).padStart(5, '0')}`;
}
