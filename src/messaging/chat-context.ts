/** Converts chats to the context that identifies them to the message store. */
import type { ConversationDetail } from '@/model/types/chats';
import type { ConversationContext } from '@/model/types/timeline';
import type { LocalConversationRecord } from '@/storage/types';

export const contextOfDetail = ({
  id,
  type,
  groupStateVersion,
  participant,
}: ConversationDetail): ConversationContext => ({
  conversationId: id,
  conversationType: type,
  groupStateVersion: groupStateVersion ?? null,
  peerUserId: participant?.id ?? null,
  peerIsBot: participant?.isBot,
});

export const contextOfRecord = ({
  conversationId,
  type,
  groupStateVersion,
  participantId,
  participantIsBot,
}: LocalConversationRecord): ConversationContext => ({
  conversationId,
  conversationType: type,
  groupStateVersion,
  peerUserId: participantId,
  peerIsBot: participantIsBot,
});
