import { resolveDirectConversationId } from '@/features/navigation/direct-chats';
import { ApiError } from '@/session/api-client';
import { useMessageStore } from '@/store/message-store';

const ERROR_CODES = {
  group: 'PRIVACY_GROUP_INVITES_RESTRICTED',
  space: 'PRIVACY_SPACE_INVITES_RESTRICTED',
};

/** The person does not allow being added; a link can still be sent. */
export const isInviteRestrictedError = (error: unknown, kind: keyof typeof ERROR_CODES): boolean =>
  error instanceof ApiError && error.status === 403 && error.body?.message === ERROR_CODES[kind];

/** Sends the text in the direct chat with the person, creating the chat if needed. */
export async function sendInviteLinkMessage(userId: string, text: string): Promise<void> {
  const conversationId = await resolveDirectConversationId(userId);
  const chat = { conversationType: 'direct', groupStateVersion: null, peerUserId: userId } as const;
  await useMessageStore.getState().sendMessage({ conversationId, ...chat }, text);
}
