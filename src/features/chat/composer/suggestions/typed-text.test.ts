import { expect, test } from 'vitest';
import type { Contact, UserSummary } from '@/model/types/people';
import { ComposerDocument } from '../composer-document';
import { getTypedMention, getTypedWord, matchBotCommands, matchMentions } from './typed-text';

/** Creates a message in which "|" marks the caret. */
function createMessage(text: string) {
  const message = new ComposerDocument(text.replace('|', ''));
  const caret = text.indexOf('|');
  message.select({ start: caret, end: caret });
  return message;
}

test.each([
  ['@|', '', null],
  ['Эй,\n@ан|на', 'ан', null],
  ['anna@example|', null, null],
  ['@anna |', null, null],
  ['ого|нь да', null, 'ого'],
  ['да ого|', null, null],
  ['огонь2|', null, null],
  ['|огонь', null, null],
])('in %j, the mention is %j and the word is %j', (text, mention, word) => {
  expect(getTypedMention(createMessage(text))).toBe(mention);
  expect(getTypedWord(createMessage(text))).toBe(word);
});

test('a chosen mention replaces its typed part, and one undo step reverts it', () => {
  const message = createMessage('Эй, @ан| и ты');
  message.complete('@ан', '@anna ');
  expect(message.markup).toBe('Эй, @anna  и ты');
  expect(message.selection).toEqual({ start: 10, end: 10 });
  message.undo();
  expect(message.markup).toBe('Эй, @ан и ты');
});

test('people match by alias, name and username, in this order', () => {
  const people = [
    { id: '1', displayName: 'Борис', username: 'anton' },
    { id: '2', displayName: 'Антон', username: 'toxa' },
    { id: '3', displayName: 'Вера', username: 'vera' },
    { id: '4', displayName: 'Антонина', username: null, email: '' },
  ] as UserSummary[];
  const contacts = { 3: { displayAlias: 'Тётя Anna' } as Contact };
  const match = (query: string) => matchMentions(query, people, contacts).map(({ id }) => id);
  expect(match('an')).toEqual(['3', '1']);
  expect(match('АНТ')).toEqual(['2']);
  expect(match('')).toEqual(['3', '1', '2']);
});

test('bot commands match by name, and by the username of their bot', () => {
  const command = (name: string, botUsername: string) => {
    return { command: name, description: '', send: `/${name}@${botUsername}`, botUsername };
  };
  const commands = [command('start', 'One'), command('start', 'Two'), command('stop', 'One')];
  expect(matchBotCommands('/ST', commands)).toHaveLength(3);
  expect(matchBotCommands('/start@tw', commands)).toEqual([commands[1]]);
});
