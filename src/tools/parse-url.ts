/** Returns null for an invalid URL. `URL.canParse` is missing on iPhones that no longer get updates. */
export function parseUrl(url: string, base?: string): URL | null {
  try {
    return new URL(url, base);
  } catch {
    return null;
  }
}
