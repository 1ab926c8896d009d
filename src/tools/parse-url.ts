/** Null for what is no address. `URL.canParse` is unknown to iPhones that have had their last update. */
export function parseUrl(address: string, base?: string): URL | null {
  try {
    return new URL(address, base);
  } catch {
    return null;
  }
}
