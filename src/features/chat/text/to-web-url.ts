/** Returns null unless the link leads to a web page: texts open nothing else. */
export function toWebUrl(link: string): string | null {
  const address = /^[a-z][a-z0-9+.-]*:\/\//i.test(link) ? link : `https://${link}`;
  return /^https?:\/\//i.test(address) ? address : null;
}
