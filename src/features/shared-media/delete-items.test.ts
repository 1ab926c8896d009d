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
    attachmentId,
    mime,
    keyB64: 'k',
    name: attachmentId,
    size: 1,
    plainSize: 1,
    kind: mime === 'image/png' ? 'image' : 'file',
  }) as MessageAttachment;
const [a, b, c] = [file('a'), file('b'), file('c')];
const table = file('t', 'text/csv');

/** Stores a message. The first one is the user's own, the second one Anna's. */
async function storeMessage(sequence: number, text: string) {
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

const WHOLE_MESSAGE = 'Сообщение исчезнет целиком, со всеми файлами.';
const ONLY_FOR_ME = 'Сообщения исчезнут только у вас — у собеседника они останутся.';

interface DeletionCase {
  files: MessageAttachment[];
  caption?: string;
  selected: SharedMediaEntry[];
  dialog: [title: string, message: string | undefined];
  edit?: [text: string, remainingFiles: string[]];
  removed: string[];
}

test.each<[deleted: string, DeletionCase]>([
  [
    'one of three photos in an own message',
    {
      files: [a, b, c],
      selected: [entry(1, b)],
      dialog: ['Удалить фото?', undefined],
      edit: ['', ['a', 'c']],
      removed: ['message-1:b'],
    },
  ],
  [
    'the only file of a message with text',
    {
      files: [table],
      caption: 'Смета',
      selected: [entry(1, table)],
      dialog: ['Удалить файл?', undefined],
      edit: ['Смета', []],
      removed: ['message-1:t'],
    },
  ],
  [
    'all photos of an own message',
    {
      files: [a, b],
      selected: [entry(1, a), entry(1, b)],
      dialog: ['Удалить 2 фото?', undefined],
      removed: ['message-1'],
    },
  ],
  [
    'a link in the caption of a photo',
    {
      files: [a],
      caption: 'https://a.ru',
      selected: [entry(1)],
      dialog: ['Удалить сообщение?', WHOLE_MESSAGE],
      removed: ['message-1'],
    },
  ],
  [
    'one of another user’s photos',
    {
      files: [a, b],
      selected: [entry(2, a)],
      dialog: ['Удалить фото?', `${WHOLE_MESSAGE} ${ONLY_FOR_ME}`],
      removed: ['message-2'],
    },
  ],
])(
  'before deleting %s, a dialog says what will disappear',
  async (_, { files, caption = '', selected, dialog, edit, removed }) => {
    await storeMessage(selected[0]!.senderId === 'me' ? 1 : 2, encodeAttachmentMessage(caption, files));
    await deleteSharedItems(selected);
    const [alert] = useAppAlertStore.getState().queue;
    expect([alert?.title, alert?.message]).toEqual(dialog);
    alert?.buttons.find(({ text }) => text === 'Удалить')?.onPress?.();
    await vi.waitFor(() => expect(removeMessages.mock.calls).toEqual([[removed]]));
    const edits = editMessage.mock.calls.map(([, , text, remaining]) => [
      text,
      (remaining as MessageAttachment[]).map(({ attachmentId }) => attachmentId),
    ]);
    expect(edits).toEqual(edit ? [edit] : []);
    expect(deleteMessagesAction).toHaveBeenCalledTimes(edit ? 0 : 1);
  },
);

test('a photo added by another device while the dialog was open is kept', async () => {
  await storeMessage(1, encodeAttachmentMessage('', [a, b]));
  const tapDelete = () => deleteSharedItems([entry(1, a), entry(1, b)]);
  await Promise.all([tapDelete(), tapDelete()]);
  expect(useAppAlertStore.getState().queue).toHaveLength(1);
  await storeMessage(1, encodeAttachmentMessage('', [a, b, c]));
  useAppAlertStore.getState().queue[0]?.buttons[1]?.onPress?.();
  await vi.waitFor(() => expect(editMessage).toHaveBeenCalledOnce());
  expect(editMessage.mock.calls[0]?.[3]).toMatchObject([{ attachmentId: 'c' }]);
  expect(deleteMessagesAction).not.toHaveBeenCalled();
});
