import { expect, test } from 'vitest';
import type { LocalConversationRecord } from '@/storage/types';
import { chatName, previewText } from './chat-texts';

const chat = (fields: Partial<LocalConversationRecord>) =>
  ({
    type: 'group',
    title: null,
    decryptedTitle: null,
    lastPreviewText: null,
    lastMessageSequence: null,
    ...fields,
  }) as LocalConversationRecord;

test.each([
  ['an alias', { type: 'direct', participantId: 'a', participantDisplayName: 'Анна' }, 'Аня', 'Аня'],
  [
    'a user name',
    { type: 'direct', participantId: 'a', participantDisplayName: ' ', participantUsername: 'anna' },
    null,
    'anna',
  ],
  ['nobody', { type: 'direct', participantId: null }, null, 'Пользователь'],
  ['saved messages', { isSaved: true, decryptedTitle: 'x' }, null, 'Избранное'],
  ['a group without a title', {}, null, 'Группа'],
] as const)('a chat with %s', (_name, fields, alias, expected) => {
  expect(chatName(chat(fields), alias)).toBe(expected);
});

test.each([
  [{ memberCount: 1 }, null, '1 участник'],
  [{ memberCount: 12 }, null, '12 участников'],
  [{}, null, '0 участников'],
  [{ lastPreviewText: '[b]Ура[/b]' }, 'Вы', 'Вы: Ура'],
  [{ lastPreviewStatus: 'missing_session' }, null, '🔒 Ждём ключ шифрования…'],
  [{ type: 'direct' }, null, 'Нет сообщений'],
  [{ type: 'direct', lastMessageSequence: '3' }, null, ''],
  [{ type: 'system', lastPreviewText: '[b]Вход[/b]' }, 'Вы', '[b]Вход[/b]'],
] as const)('the preview of %o', (fields, sender, expected) => {
  expect(previewText(chat(fields), sender)).toBe(expected);
});
