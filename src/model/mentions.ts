/** "@" and a name. A full stop or dash behind the name belongs to the sentence. */
export const MENTION = '@([A-Za-z0-9_.-]*[A-Za-z0-9_])';
const MENTIONS = new RegExp(MENTION, 'g');

/** In lower case, in the order of the text. */
export function mentionedNames(text: string): Set<string> {
  return new Set(Array.from(text.matchAll(MENTIONS), ([, name]) => name!.toLowerCase()));
}
