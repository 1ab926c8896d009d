import { resolveDirectConversationId } from '@/features/navigation/direct-chats';
import { ApiError } from '@/session/api-client';
import { listPendingOutgoing } from '@/storage/messages';
import { useMessageStore } from '@/store/message-store';

const ERROR_CODES = {
  group: 'PRIVACY_GROUP_INVITES_RESTRICTED',
  space: 'PRIVACY_SPACE_INVITES_RESTRICTED',
};

/** The person does not allow being added; a link can still be sent. */
export const isInviteRestrictedError = (error: unknown, kind: keyof typeof ERROR_CODES): boolean =>
  error instanceof ApiError && error.status === 403 && error.body?.message === ERROR_CODES[kind];

/**
 * Sends the text in the direct chat with the person, creating the chat if needed. Returns why the server
 * refused the message, or null.
 */
export async function sendInviteLinkMessage(userId: string, text: string): Promise<string | null> {
  const conversationId = await resolveDirectConversationId(userId);
  const chat = { conversationType: 'direct', groupStateVersion: null, peerUserId: userId } as const;
  const { sendMessage } = useMessageStore.getState();
  const localPendingId = await sendMessage({ conversationId, ...chat }, text);
  const unsent = await listPendingOutgoing(conversationId);
  return unsent.find((message) => message.localPendingId === localPendingId)?.lastErrorMessage ?? null;
}
