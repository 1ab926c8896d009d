import { expect, test } from 'vitest';
import type { MessageRow } from '@/model/types/timeline';
import type { LocalConversationRecord } from '@/storage/types';
import { chatName, isBeingSent, optimisticPreviewText, previewText } from './chat-texts';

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
  ['an alias', 'Аня', { type: 'direct', participantId: 'a', participantDisplayName: 'Анна' }, 'Аня'],
  [
    'a user name',
    'anna',
    { type: 'direct', participantId: 'a', participantDisplayName: ' ', participantUsername: 'anna' },
    null,
  ],
  ['an unknown participant', 'Пользователь', { type: 'direct', participantId: null }, null],
  ['the saved messages', 'Избранное', { isSaved: true, decryptedTitle: 'x' }, null],
  ['no title', 'Группа', {}, null],
] as const)('a chat with %s is called «%s»', (_, expected, fields, alias) => {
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
] as const)('the preview of %o with the sender %s is «%s»', (fields, sender, expected) => {
  expect(previewText(chat(fields), sender)).toBe(expected);
});

const photo = { renderText: null, attachments: [{ kind: 'image', mime: 'image/jpeg', name: 'a.jpg' }] };
const pendingPhoto = { renderText: null, pendingAttachments: photo.attachments, sendStatus: 'pending' };
test.each([
  ['a text being stored on the device', 'Иду', { sequence: null, sendStatus: 'writing' }],
  ['a text being sent', 'Иду', { sequence: null, sendStatus: 'pending' }, true],
  ['a text newer than the last message in the list', 'Иду', { sequence: '10', sendStatus: 'delivered' }],
  ['a text that the list already shows', null, { sequence: '9', sendStatus: 'delivered' }],
  ['a delivered text without a sequence number', null, { sequence: null, sendStatus: 'delivered' }],
  ['a photo', '📷 Фото', { ...photo, sequence: '10', sendStatus: 'delivered' }],
  ['a photo being sent', 'Вложение', { ...pendingPhoto, sequence: null }, true],
  ["another user's text", null, { sequence: '10', isOwn: false }],
] as const)('the optimistic list preview of %s is %s', (_, expected, fields, isPending?: boolean) => {
  const row = {
    isOwn: true,
    isDeleted: false,
    renderText: 'Иду',
    pendingAttachments: [],
    attachments: [],
    ...fields,
  } as unknown as MessageRow;
  expect(optimisticPreviewText(row, { lastMessageSequence: '9' })).toBe(expected);
  expect(isBeingSent(row)).toBe(isPending === true);
});
