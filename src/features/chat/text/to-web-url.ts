/** Returns the URL of a link to a web page, and null for any other link. Texts open only web pages. */
export function toWebUrl(link: string): string | null {
  const address = /^[a-z][a-z0-9+.-]*:\/\//i.test(link) ? link : `https://${link}`;
  return /^https?:\/\//i.test(address) ? address : null;
}
