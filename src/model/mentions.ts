import { stripMarkup } from './markup';
import { parseAttachmentMessage } from './message-content';

/** "@" and a name. A full stop or dash behind the name belongs to the sentence. */
export const MENTION = '@([A-Za-z0-9_.-]*[A-Za-z0-9_])';
const MENTIONS = new RegExp(MENTION, 'g');

/** In lower case, in the order of the text. */
export function mentionedNames(text: string): Set<string> {
  return new Set(Array.from(text.matchAll(MENTIONS), ([, name]) => name!.toLowerCase()));
}

/** User names have 3 to 32 letters. */
export const mayBeName = ({ length }: string) => length >= 3 && length <= 32;

/** Not behind a word, as in a mail address, nor within a link. */
const CALLED =
  /(?<![0-9A-Za-z_\u0400-\u04FF&/.=%+-])@([A-Za-z0-9_-]*[A-Za-z0-9_])(?![A-Za-z0-9_]|\.[A-Za-z0-9])/g;

/** What of a message speaks to bots: only what its readers see. An address or a link in it calls nobody. */
export function callsOf(message: string): { names: Set<string>; isCommand: boolean } {
  const written = stripMarkup(parseAttachmentMessage(message).caption) ?? '';
  const names = Array.from(written.matchAll(CALLED), ([, name]) => name!.toLowerCase());
  return {
    names: new Set(names.filter(mayBeName)),
    isCommand: written.trimStart().startsWith('/'),
  };
}
