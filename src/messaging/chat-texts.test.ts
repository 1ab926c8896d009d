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
  ['nobody', { type: 'direct', participantId: null }, null, 'Пользователь'],
  ['saved messages', { isSaved: true, decryptedTitle: 'x' }, null, 'Избранное'],
  ['a group without a title', {}, null, 'Группа'],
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
  ['being written to the device', { sequence: null, sendStatus: 'writing' }, 'Иду'],
  ['on its way', { sequence: null, sendStatus: 'pending' }, 'Иду', true],
  ['newer than the last one of the list', { sequence: '10', sendStatus: 'delivered' }, 'Иду'],
  ['in the list', { sequence: '9', sendStatus: 'delivered' }, null],
  ['behind others that are missing here', { sequence: null, sendStatus: 'delivered' }, null],
  ['that is none, but a photo', { ...photo, sequence: '10', sendStatus: 'delivered' }, '📷 Фото'],
  ['that is none, but a photo on its way', { ...pendingPhoto, sequence: null }, 'Вложение', true],
  ['of somebody else', { sequence: '10', isOwn: false }, null],
] as const)('the list preview of a text %s', (_, fields, expected, isPending?: boolean) => {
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
