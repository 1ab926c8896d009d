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
  ['an alias', { type: 'direct', participantId: 'a', participantDisplayName: 'Анна' }, 'Аня', 'Аня'],
  [
    'a user name',
    { type: 'direct', participantId: 'a', participantDisplayName: ' ', participantUsername: 'anna' },
    null,
    'anna',
  ],
  ['an unknown participant', { type: 'direct', participantId: null }, null, 'Пользователь'],
  ['the saved messages', { isSaved: true, decryptedTitle: 'x' }, null, 'Избранное'],
  ['no title', {}, null, 'Группа'],
] as const)('the name of a chat with %s', (_name, fields, alias, expected) => {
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

const photo = { renderText: null, attachments: [{ kind: 'image', mime: 'image/jpeg', name: 'a.jpg' }] };
const pendingPhoto = { renderText: null, pendingAttachments: photo.attachments, sendStatus: 'pending' };
test.each([
  ['a text being stored on the device', { sequence: null, sendStatus: 'writing' }, 'Иду'],
  ['a text being sent', { sequence: null, sendStatus: 'pending' }, 'Иду', true],
  ['a text newer than the last message in the list', { sequence: '10', sendStatus: 'delivered' }, 'Иду'],
  ['a text that the list already shows', { sequence: '9', sendStatus: 'delivered' }, null],
  ['a delivered text without a sequence number', { sequence: null, sendStatus: 'delivered' }, null],
  ['a photo', { ...photo, sequence: '10', sendStatus: 'delivered' }, '📷 Фото'],
  ['a photo being sent', { ...pendingPhoto, sequence: null }, 'Вложение', true],
  ["another user's text", { sequence: '10', isOwn: false }, null],
] as const)('the optimistic list preview of %s', (_, fields, expected, isPending?: boolean) => {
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
