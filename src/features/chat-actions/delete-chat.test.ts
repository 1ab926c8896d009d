import { expect, test, vi } from 'vitest';
import { listAllUnsentPendingOutgoing, upsertMessages, upsertPendingOutgoing } from '@/storage/messages';
import { message, signInNewUser, unsent } from '@/storage/test-fixtures';
import { useAppAlertStore } from '@/store/alert-store';
import { useDraftStore } from '@/store/draft-store';
import { useWidePaneStore } from '@/store/layout-store';
import { useMessageStore } from '@/store/message-store';
import { useScheduledMessageStore } from '@/store/scheduled-store';
import { confirmDeleteDirect } from './chat-actions';

vi.mock('expo-router', () => ({ router: {} }));

test('deleting a chat closes it and discards its draft, scheduled and unsent messages', async () => {
  signInNewUser();
  const steps: string[] = [];
  const scheduledMessage = {
    id: 'plan',
    conversationId: 'chat',
    senderId: 'anna',
    senderDeviceId: 'phone',
    cryptoFormat: 'STUB_V1',
    ciphertext: 'x',
  };
  vi.stubGlobal('fetch', async (url: string, { method }: RequestInit) => {
    steps.push(`${method} ${new URL(url).pathname}`);
    return Response.json({
      scheduled: [{ ...scheduledMessage, trigger: 'AT_TIME', createdAt: new Date().toISOString() }],
    });
  });
  await upsertMessages([message(1, { cryptoFormat: 'STUB_V1' })]);
  await upsertPendingOutgoing(
    unsent('1', { conversationId: 'chat', sendStatus: 'failed', attachments: [], attachmentTransferIds: [] }),
  );
  useWidePaneStore.getState().select('chat');
  useDraftStore.getState().setDraft('chat', 'Давай лучше');
  await useMessageStore.getState().openConversation({ conversationId: 'chat' }, { localOnly: true });
  const rows = () => useMessageStore.getState().byConversation.chat!.rows;
  expect(rows()).toHaveLength(2);
  useScheduledMessageStore.setState({ countByConversation: { chat: 1 } });

  confirmDeleteDirect({
    conversationId: 'chat',
    participantId: 'igor',
    participantIsBot: false,
    participantDisplayName: 'Игорь',
    participantUsername: null,
  });
  const confirmation = useAppAlertStore.getState().queue[0]!;
  expect(confirmation.message).toMatch(/\? 1 отложенных сообщение будут отменены\.$/);
  confirmation.buttons[1]!.onPress?.(undefined, true);
  await vi.waitFor(() => expect(steps).toContain('PATCH /conversations/chat/prefs'));
  expect(steps).toContain('DELETE /conversations/chat/scheduled-messages/plan');
  expect(await listAllUnsentPendingOutgoing()).toEqual([]);
  expect(rows()).toEqual([]);
  expect(useWidePaneStore.getState().chatId).toBeNull();
  expect(useDraftStore.getState().draftsByConversation).toEqual({});
});
