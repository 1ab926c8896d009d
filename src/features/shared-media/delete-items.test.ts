import { beforeEach, expect, test, vi } from 'vitest';
import { setOwnUserId } from '@/core/current-account';
import { encodeAttachmentMessage, type MessageAttachment } from '@/model/contents/attachments';
import type { SharedMediaEntry } from '@/model/types/groups';
import { upsertLocalConversation } from '@/storage/conversations';
import { upsertMessages, writeViews } from '@/storage/messages';
import { chat, message, signInNewUser } from '@/storage/test-fixtures';
import { useAppAlertStore } from '@/store/alert-store';
import { useMessageStore } from '@/store/message-store';
import { useSharedMediaSelection } from '@/store/shared-media-selection';
import { deleteSharedItems } from './delete-items';

const editMessage = vi.fn(async (..._edit: unknown[]) => ({ ok: true as const }));
const deleteMessagesAction = vi.fn(async (..._deletion: unknown[]) => ({ ok: true as const }));
const removeMessages = vi.fn();

const file = (attachmentId: string, mime = 'image/png') =>
  ({
    ...{ attachmentId, mime, keyB64: 'k', name: attachmentId, size: 1, plainSize: 1 },
    kind: mime === 'image/png' ? 'image' : 'file',
  }) as MessageAttachment;
const [a, b, c] = [file('a'), file('b'), file('c')];
const table = file('t', 'text/csv');

/** Stores a message. The first one is the user's own, the second one Anna's. */
async function holds(sequence: number, text: string) {
  const messageId = `message-${sequence}`;
  const view = {
    conversationId: 'chat',
    renderText: text,
    decodeStatus: 'decoded',
    decodedAt: null,
  } as const;
  await writeViews([{ ...view, messageId }]);
}
const entry = (sequence: number, attachment?: MessageAttachment): SharedMediaEntry => ({
  key: `message-${sequence}:${attachment?.attachmentId ?? 'link'}`,
  messageId: `message-${sequence}`,
  conversationId: 'chat',
  senderId: sequence === 1 ? 'me' : 'anna',
  createdAt: '',
  attachment,
});

beforeEach(async () => {
  vi.clearAllMocks();
  signInNewUser();
  setOwnUserId('me');
  await upsertLocalConversation(chat());
  await upsertMessages([message(1, { senderId: 'me' }), message(2)]);
  useMessageStore.setState({ editMessage, deleteMessagesAction });
  useSharedMediaSelection.setState({ removeMessages });
  useAppAlertStore.setState({ queue: [] });
});

const WHOLE = 'Сообщение исчезнет целиком, со всеми файлами.';
const HIDDEN = 'Сообщения исчезнут только у вас — у собеседника они останутся.';

test.each([
  {
    name: 'one of three photos in an own message',
    holding: [a, b, c],
    picked: [entry(1, b)],
    question: ['Удалить фото?', undefined],
    edit: ['', ['a', 'c']],
    gone: ['message-1:b'],
  },
  {
    name: 'the only file of a message with text',
    holding: [table],
    caption: 'Смета',
    picked: [entry(1, table)],
    question: ['Удалить файл?', undefined],
    edit: ['Смета', [] as string[]],
    gone: ['message-1:t'],
  },
  {
    name: 'all photos of an own message',
    holding: [a, b],
    picked: [entry(1, a), entry(1, b)],
    question: ['Удалить 2 фото?', undefined],
    gone: ['message-1'],
  },
  {
    name: 'a link in the caption of a photo',
    holding: [a],
    caption: 'https://a.ru',
    picked: [entry(1)],
    question: ['Удалить сообщение?', WHOLE],
    gone: ['message-1'],
  },
  {
    name: 'one of another user’s photos',
    holding: [a, b],
    picked: [entry(2, a)],
    question: ['Удалить фото?', `${WHOLE} ${HIDDEN}`],
    gone: ['message-2'],
  },
])('$name', async ({ holding, caption = '', picked, question, edit, gone }) => {
  await holds(picked[0]!.senderId === 'me' ? 1 : 2, encodeAttachmentMessage(caption, holding));
  await deleteSharedItems(picked);
  const [asked] = useAppAlertStore.getState().queue;
  expect([asked?.title, asked?.message]).toEqual(question);
  asked?.buttons.find(({ text }) => text === 'Удалить')?.onPress?.();
  await vi.waitFor(() => expect(removeMessages.mock.calls).toEqual([[gone]]));
  const edits = editMessage.mock.calls.map(([, , text, files]) => [
    text,
    (files as MessageAttachment[]).map(({ attachmentId }) => attachmentId),
  ]);
  expect(edits).toEqual(edit ? [edit] : []);
  expect(deleteMessagesAction).toHaveBeenCalledTimes(edit ? 0 : 1);
});

test('a photo added by another device while the dialog was open is kept', async () => {
  await holds(1, encodeAttachmentMessage('', [a, b]));
  await Promise.all([1, 2].map(() => deleteSharedItems([entry(1, a), entry(1, b)])));
  expect(useAppAlertStore.getState().queue).toHaveLength(1);
  await holds(1, encodeAttachmentMessage('', [a, b, c]));
  useAppAlertStore.getState().queue[0]?.buttons[1]?.onPress?.();
  await vi.waitFor(() => expect(editMessage).toHaveBeenCalledOnce());
  expect(editMessage.mock.calls[0]?.[3]).toMatchObject([{ attachmentId: 'c' }]);
  expect(deleteMessagesAction).not.toHaveBeenCalled();
});
