import { getMessages } from '@/api/messages-api';
import { createDevLogger } from '@/core/dev-logger';
import { forThisAccount } from '@/core/this-account';
import type { ConversationContext } from '@/model/types/timeline';
import { getLocalConversation, setConversationPreview } from '@/storage/conversations';
import { ensureActiveKeyState } from '@/storage/group-key-state';
import { getLatestNonDeletedMessage, getMessageById, hideCallNoticesLocally } from '@/storage/messages';
import { readViews } from '@/storage/messages/history';
import type { LocalConversationRecord } from '@/storage/types';
import { useConversationListStore } from '@/store/conversation-list-store';
import { bySequenceDescending } from './chain';
import { HISTORY_PAGE_SIZE } from './constants';
import { toCryptoConversationType } from './decode';
import { callPreviewFields, previewTextOf, scheduleListRepaint, touchPreview } from './preview-fields';
import { parseSystemNoticePayload } from './rows';
import { storeEnvelopes } from './stored-messages';
import type { InternalActions, PreviewActions, Slice } from './types';

const log = createDevLogger('message-store');

export const contextOf = (conversation: LocalConversationRecord): ConversationContext => ({
  conversationId: conversation.conversationId,
  conversationType: conversation.type as ConversationContext['conversationType'],
  groupStateVersion: conversation.groupStateVersion,
  peerUserId: conversation.participantId,
});

/** Chats whose last message is being asked for because the device holds none. */
const refetching = new Set<string>();

type PreviewSlice = PreviewActions &
  Pick<InternalActions, 'resetPreviewToLatestLocal' | 'refreshPreviewAfterDeletion' | 'hideCallNotices'>;

export const createPreviewSlice: Slice<PreviewSlice> = (_set, get) => {
  async function latestMessage(conversationId: string) {
    const stored = await getLatestNonDeletedMessage(conversationId);
    if (stored || refetching.has(conversationId)) return stored;
    const conversation = await getLocalConversation(conversationId);
    if (!conversation) return null;
    refetching.add(conversationId);
    try {
      await get().refreshConversationPreview(contextOf(conversation));
    } finally {
      refetching.delete(conversationId);
    }
    return getLatestNonDeletedMessage(conversationId);
  }

  return {
    async resetPreviewToLatestLocal(conversationId) {
      const message = await latestMessage(conversationId);
      const view = message && (await readViews([message.messageId])).get(message.messageId);
      const call = callPreviewFields({
        systemNoticePayload: message && parseSystemNoticePayload(message),
      });
      await setConversationPreview({
        conversationId,
        lastMessageAt: message?.createdAt ?? null,
        lastMessageSequence: message?.sequence ?? null,
        lastMessageSenderId: message?.senderId ?? null,
        lastPreviewText: previewTextOf(view?.renderText ?? null),
        lastPreviewStatus: message ? (view?.decodeStatus ?? 'pending') : null,
        lastPreviewKind: call.previewKind,
        lastPreviewCallerId: call.previewCallerId,
        lastPreviewCallOutcome: call.previewCallOutcome,
      });
      await useConversationListStore.getState().refreshFromLocal();
    },

    async refreshPreviewAfterDeletion(conversationId, messageId) {
      const [conversation, message] = await Promise.all([
        getLocalConversation(conversationId),
        getMessageById(messageId),
      ]);
      if (!conversation?.lastMessageSequence || message?.sequence !== conversation.lastMessageSequence)
        return;
      await get().resetPreviewToLatestLocal(conversationId);
    },

    async refreshConversationPreview(context) {
      const { conversationId, conversationType } = context;
      try {
        await ensureActiveKeyState(
          conversationId,
          toCryptoConversationType(conversationType),
          context.groupStateVersion ?? null,
        );
        if (conversationType !== 'system') void get().loadReadCursors(conversationId);
        const { messages } = await forThisAccount(
          getMessages(conversationId, { limit: HISTORY_PAGE_SIZE, screenSized: true }),
        );
        if (messages.length === 0) return;
        const { records, results } = await storeEnvelopes(messages, conversationType);
        const shown = records.filter((record) => !record.deletedAt).sort(bySequenceDescending);
        const last = (await getLocalConversation(conversationId))?.lastMessageSequence;
        const lastIsGone = records.some((record) => record.deletedAt && record.sequence === last);
        if (shown[0] && !lastIsGone) {
          await touchPreview(shown[0], results.get(shown[0].messageId));
          scheduleListRepaint();
        } else {
          await get().resetPreviewToLatestLocal(conversationId);
        }
        // An open chat lacks them, and their own events find them stored already.
        await get().showLocalNewMessages(conversationId);
      } catch (error) {
        log('refreshConversationPreview failed', { conversationId, error });
      }
    },

    async hideCallNotices(callId) {
      const hidden = await hideCallNoticesLocally(callId);
      const chats = new Map<string, string[]>();
      for (const { conversationId, messageId } of hidden) {
        chats.set(conversationId, [...(chats.get(conversationId) ?? []), messageId]);
      }
      for (const [conversationId, messageIds] of chats) get().removeRows(conversationId, messageIds);
      for (const conversationId of chats.keys()) {
        await get()
          .resetPreviewToLatestLocal(conversationId)
          .catch((error) => log('preview not rebuilt', { conversationId, error }));
      }
    },
  };
};
