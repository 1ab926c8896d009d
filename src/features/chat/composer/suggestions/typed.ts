import { getMentionToken, rankPersonMatch } from '@/model/people';
import type { Contact, UserSummary } from '@/model/types/people';
import type { OfferedCommand } from '../../people/bot-commands';
import { type ComposerDocument, ordered } from '../composer-document';

const beforeCaret = ({ doc, selection }: ComposerDocument) => doc.text.slice(0, ordered(selection).start);

/** What stands behind the "@" of a mention at the end of a text, perhaps nothing yet; null outside one. */
export const mentionAtEnd = (text: string): string | null => /(?:^|\s)@([^\s@]*)$/.exec(text)?.[1] ?? null;

export const typedMention = (message: ComposerDocument) => mentionAtEnd(beforeCaret(message));

/** The text up to the caret, when it is one word. */
export const typedWord = (message: ComposerDocument): string | null =>
  /^[A-Za-zА-Яа-яЁё]+$/.exec(beforeCaret(message))?.[0] ?? null;

/** A message that is nothing but the beginning of a command. */
export const typedCommand = ({ doc }: ComposerDocument): string | null =>
  /^\/\S*$/.test(doc.text) ? doc.text : null;

/** Those whose alias matches, then names, then user names. Who has no user name cannot be mentioned. */
export function matchMentions(
  query: string,
  members: UserSummary[],
  contactsById: Readonly<Record<string, Contact>>,
): UserSummary[] {
  const ranks = members.map((user) =>
    getMentionToken(user) ? rankPersonMatch(query, user, contactsById[user.id]?.displayAlias) : null,
  );
  return [0, 1, 2].flatMap((rank) => members.filter((_, index) => ranks[index] === rank));
}

export function matchBotCommands(typed: string, commands: OfferedCommand[]): OfferedCommand[] {
  const begun = typed.slice(1).toLowerCase();
  return commands.filter(({ command, send }) =>
    [command, send.slice(1).toLowerCase()].some((name) => name.startsWith(begun)),
  );
}
