/** Null for links that are none to a web page: nothing else is opened from a text. */
export function webAddress(link: string): string | null {
  const address = /^[a-z][a-z0-9+.-]*:\/\//i.test(link) ? link : `https://${link}`;
  return /^https?:\/\//i.test(address) ? address : null;
}
