import { stripMarkup } from './markup';
import { parseAttachmentMessage } from './message-content';

/** "@" and a name. A full stop or dash after the name belongs to the sentence. */
export const MENTION_PATTERN = '@([A-Za-z0-9_.-]*[A-Za-z0-9_])';
const MENTIONS = new RegExp(MENTION_PATTERN, 'g');

/** Returns the names in lower case, in the order of the text. */
export function mentionedNames(text: string): Set<string> {
  return new Set(Array.from(text.matchAll(MENTIONS), ([, name]) => name!.toLowerCase()));
}

/** Usernames have 3 to 32 characters. */
export const isPossibleUsername = (name: string) => name.length >= 3 && name.length <= 32;

/** Excludes "@" after a word, as in an email address, and inside a link. */
const BOT_MENTION =
  /(?<![0-9A-Za-z_\u0400-\u04FF&/.=%+-])@([A-Za-z0-9_-]*[A-Za-z0-9_])(?![A-Za-z0-9_]|\.[A-Za-z0-9])/g;

/** Finds mentions and commands for bots in the visible text. */
export function findBotMentions(message: string): { names: Set<string>; isCommand: boolean } {
  const visibleText = stripMarkup(parseAttachmentMessage(message).caption) ?? '';
  const names = Array.from(visibleText.matchAll(BOT_MENTION), ([, name]) => name!.toLowerCase());
  return {
    names: new Set(names.filter(isPossibleUsername)),
    isCommand: visibleText.trimStart().startsWith('/'),
  };
}
