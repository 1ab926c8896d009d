import { parseUrl } from '@/tools/parse-url';

/**
 * A web address in a text, as far as it may reach; `linkLength` tells where it ends. Phones begin a message with a capital
 * letter.
 */
export const LINK = '(?<![A-Za-z0-9_])(?:[Hh]ttps?:\\/\\/|[Ww]ww\\.)(?![.,!?;:…’(){}\\[\\]])[^\\s<>"\'«»“”]+';

const OPENING = '([{';
const CLOSING = ')]}';

/** Signs at the end belong to the sentence, and so does a bracket that was opened before the address. */
export function linkLength(link: string): number {
  let open = 0;
  let end = 0;
  for (; end < link.length; end += 1) {
    if (OPENING.includes(link[end]!)) open += 1;
    else if (CLOSING.includes(link[end]!)) {
      if (open === 0) break;
      open -= 1;
    }
  }
  while (end > 0 && '.,!?;:…’'.includes(link[end - 1]!)) end -= 1;
  return end;
}

const hostOf = (address: string) => parseUrl(address)?.host ?? null;

/** Letters that no host of other letters can be mistaken for: nobody reads "пример.рф" encoded. */
const CYRILLIC_HOST = /^[а-яё\d.-]+(?::\d+)?$/i;

/**
 * Where a link leads, as browsers go there: other letters and signs look like those of somebody else's host. Null when
 * nowhere.
 */
export function linkHost(address: string): string | null {
  const host = hostOf(address);
  const written = /^https?:\/\/([^/\\?#@]+)/i.exec(address)?.[1];
  const isPlain = written && CYRILLIC_HOST.test(written) && hostOf(`https://${written}`) === host;
  return isPlain ? written : host;
}

/** A web address for somebody to judge: with the host and the slashes that browsers make of it. */
export const plainAddress = (address: string): string =>
  address
    .replaceAll('\\', '/')
    .replace(/(?<=^https?:\/\/)[^/?#]*/i, (written) => linkHost(address) ?? written);
