import { parseUrl } from '@/tools/parse-url';

/**
 * Matches a web address in a text as far as it may extend; `linkLength` finds its end. Phones capitalize the
 * first letter of a message.
 */
export const LINK = '(?<![A-Za-z0-9_])(?:[Hh]ttps?:\\/\\/|[Ww]ww\\.)(?![.,!?;:…’(){}\\[\\]])[^\\s<>"\'«»“”]+';

const OPENING_BRACKETS = '([{';
const CLOSING_BRACKETS = ')]}';

/** Excludes trailing punctuation, and a closing bracket that was opened before the address. */
export function linkLength(link: string): number {
  let openBrackets = 0;
  let end = 0;
  for (; end < link.length; end += 1) {
    if (OPENING_BRACKETS.includes(link[end]!)) openBrackets += 1;
    else if (CLOSING_BRACKETS.includes(link[end]!)) {
      if (openBrackets === 0) break;
      openBrackets -= 1;
    }
  }
  while (end > 0 && '.,!?;:…’'.includes(link[end - 1]!)) end -= 1;
  return end;
}

const getHost = (address: string) => parseUrl(address)?.host ?? null;

/**
 * A host written only in Russian letters is displayed as it is: it cannot pass for one in another script, and
 * no one can read "пример.рф" in its encoded form.
 */
const CYRILLIC_HOST = /^[а-яё\d.-]+(?::\d+)?$/i;

/**
 * Returns the host as browsers resolve it, because lookalike characters can imitate another host. Returns
 * null if there is none.
 */
export function linkHost(address: string): string | null {
  const host = getHost(address);
  const typedHost = /^https?:\/\/([^/\\?#@]+)/i.exec(address)?.[1];
  const isReadable = typedHost && CYRILLIC_HOST.test(typedHost) && getHost(`https://${typedHost}`) === host;
  return isReadable ? typedHost : host;
}

/** Returns a web address that a user can judge, with the host and slashes as browsers interpret them. */
export const toReadableUrl = (address: string): string =>
  address
    .replaceAll('\\', '/')
    .replace(/(?<=^https?:\/\/)[^/?#]*/i, (written) => linkHost(address) ?? written);
