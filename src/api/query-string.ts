/** Returns "?name=value&…" for the values that are set, or an empty string. */
export function buildQueryString(
  values: Record<string, string | number | boolean | null | undefined>,
): string {
  const pairs = Object.entries(values).flatMap(([name, value]) =>
    value === undefined || value === null || value === '' ? [] : `${name}=${encodeURIComponent(value)}`,
  );
  return pairs.length > 0 ? `?${pairs.join('&')}` : '';
}
