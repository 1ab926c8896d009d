/** Returns null for an invalid URL. `URL.canParse` is missing on iPhones that no longer get updates. */
export function parseUrl(address: string, base?: string): URL | null {
  try {
    return new URL(address, base);
  } catch {
    return null;
  }
}
