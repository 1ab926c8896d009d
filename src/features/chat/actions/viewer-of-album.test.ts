import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { setOwnUserId } from '@/core/current-account';
import { encodeAttachmentMessage, type MessageAttachment } from '@/model/contents/attachments';
import type { MessageRow } from '@/model/types/timeline';
import { upsertLocalConversation } from '@/storage/conversations';
import { upsertMessages, writeViews } from '@/storage/messages';
import { chat, message, signInNewUser } from '@/storage/test-fixtures';
import { useAppAlertStore } from '@/store/alert-store';
import { useMessageStore } from '@/store/message-store';
import { type ChatView, EMPTY_PEOPLE } from '../chat-view';
import { getChatGallery } from './viewer-actions';

const openForward = vi.hoisted(() => vi.fn());
vi.mock('@/features/navigation/open-forward', () => ({ openForward }));
vi.mock('expo-router', () => ({ router: {} }));
vi.mock('react-native', () => ({ Keyboard: {} }));

const files = ['a', 'b', 'c'].map(
  (attachmentId) =>
    ({
      attachmentId,
      kind: 'image',
      mime: 'image/png',
      name: attachmentId,
      keyB64: 'k',
      size: 1,
      plainSize: 1,
    }) as MessageAttachment,
);

test('a viewer deletes and forwards the displayed image, not the whole album', async () => {
  signInNewUser();
  setOwnUserId('me');
  await upsertLocalConversation(chat());
  await upsertMessages([message(1, { senderId: 'me' })]);
  const messageId = 'message-1';
  const renderText = encodeAttachmentMessage('Дача', files);
  await writeViews([
    { conversationId: 'chat', messageId, renderText, decodeStatus: 'decoded', decodedAt: null },
  ]);
  const row = {
    messageId,
    senderId: 'me',
    isOwn: true,
    isDeleted: false,
    systemNoticeType: null,
    createdAt: '',
    attachments: files,
    renderText: 'Дача',
    reactions: [],
  } as unknown as MessageRow;
  const editMessage = vi.fn(async (..._edit: unknown[]) => ({ ok: true as const }));
  const deleteMessageAction = vi.fn(async () => ({ ok: true as const }));
  useMessageStore.setState({
    editMessage,
    deleteMessageAction,
    byConversation: { chat: { rows: [row] } as never },
  });
  const state = { detail: { type: 'direct' }, people: EMPTY_PEOPLE };
  const view = { chatId: 'chat', store: createStore(() => state) } as unknown as ChatView;
  const displayedActions = getChatGallery(view).actionsByAttachment[1];

  displayedActions?.onForward?.();
  expect(openForward.mock.calls[0]?.[0]).toMatchObject([{ attachments: [files[1]] }]);

  displayedActions?.onDelete?.();
  await vi.waitFor(() => expect(useAppAlertStore.getState().queue).toHaveLength(1));
  const [question] = useAppAlertStore.getState().queue;
  question?.buttons.find(({ text }) => text === 'Удалить')?.onPress?.();
  await vi.waitFor(() => expect(editMessage).toHaveBeenCalledOnce());
  expect(question?.title).toBe('Удалить фото?');
  expect(editMessage.mock.calls[0]?.slice(1)).toMatchObject([
    messageId,
    'Дача',
    [{ attachmentId: 'a' }, { attachmentId: 'c' }],
  ]);
  expect(deleteMessageAction).not.toHaveBeenCalled();
});
