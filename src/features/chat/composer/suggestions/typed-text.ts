import { getMentionToken, rankPersonMatch } from '@/model/people';
import type { Contact, UserSummary } from '@/model/types/people';
import type { OfferedCommand } from '../../people/bot-commands';
import { type ComposerDocument, normalizeSelection } from '../composer-document';

const getTextBeforeCaret = ({ doc, selection }: ComposerDocument) =>
  doc.text.slice(0, normalizeSelection(selection).start);

/** Returns the text after the "@" of a mention at the end, possibly empty; null outside a mention. */
export const findMentionAtEnd = (text: string): string | null =>
  /(?:^|\s)@([^\s@]*)$/.exec(text)?.[1] ?? null;

export const getTypedMention = (message: ComposerDocument) => findMentionAtEnd(getTextBeforeCaret(message));

/** Returns the text up to the caret if it is a single word. */
export const getTypedWord = (message: ComposerDocument): string | null =>
  /^[A-Za-zА-Яа-яЁё]+$/.exec(getTextBeforeCaret(message))?.[0] ?? null;

/** Returns the message if it consists only of the start of a command. */
export const getTypedCommand = ({ doc }: ComposerDocument): string | null =>
  /^\/\S*$/.test(doc.text) ? doc.text : null;

/** Sorts matches by alias, then name, then username. People without a username cannot be mentioned. */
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
  const prefix = typed.slice(1).toLowerCase();
  return commands.filter(({ command, send }) =>
    [command, send.slice(1).toLowerCase()].some((name) => name.startsWith(prefix)),
  );
}
