import { useEffect, useEffectEvent, useState } from 'react';
import { getUnseenReactionMessageIds, markConversationReactionsSeen } from '@/api/conversations-api';
import { perAccountAndMode } from '@/core/account-store';
import { queueReactionEffectsUntilSettled } from '@/features/emoji/reactions/effects';
import type { MessageRow } from '@/model/types/timeline';
import { isDecoyConversationId } from '@/session/decoy-data';
import { useAuthStore } from '@/store/auth-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { ownReadMark, unreadReactionMessageIds, useMessageStore } from '@/store/message-store';
import { createDevLogger } from '@/tools/dev-logger';
import { useChatState, useChatView } from '../chat-view';
import {
  type AttentionInputs,
  type AttentionRows,
  ChatAttention,
  getReactionsOfOthers,
  mentionsUser,
} from './attention';

const log = createDevLogger('attention');
const NO_ATTENTION: AttentionRows = { mentions: [], reactions: [], comments: [] };

const getAttentionByChat = perAccountAndMode(() => new Map<string, ChatAttention>());

function getAttention(chatId: string): ChatAttention {
  const attention = getAttentionByChat().get(chatId) ?? new ChatAttention();
  getAttentionByChat().set(chatId, attention);
  return attention;
}

const getOldest = (rows: MessageRow[]) => rows.at(-1);

/** Finds what needs the user's attention in this chat: mentions, reactions, and comments on their posts. */
export function useAttention(
  rows: MessageRow[],
  initialReadTo: bigint,
  jump: (messageId: string) => Promise<boolean>,
  isInView: (messageId: string) => boolean,
) {
  const { chatId } = useChatView();
  const ownId = useAuthStore((state) => state.user?.id ?? null);
  const mentions = useChatState(({ people }) => people.mentions);
  const [attentionRows, setAttentionRows] = useState(NO_ATTENTION);

  const getInputs = (): AttentionInputs => ({
    isMention: (row) => mentionsUser(row.renderText, mentions, ownId),
    ownId,
    readTo: ownReadMark(chatId) ?? initialReadTo,
    unseenReactions: unreadReactionMessageIds().get(chatId) ?? new Set(),
  });
  const refresh = () => setAttentionRows(getAttention(chatId).find(rows, getInputs()));
  const onChange = useEffectEvent(refresh);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them can change what is found
  useEffect(() => onChange(), [rows, mentions]);

  useEffect(() => {
    if (isDecoyConversationId(chatId)) return;
    let isCancelled = false;
    getUnseenReactionMessageIds(chatId).then(
      (messageIds) => {
        if (isCancelled || messageIds.length === 0) return;
        unreadReactionMessageIds().set(
          chatId,
          new Set([...(unreadReactionMessageIds().get(chatId) ?? []), ...messageIds]),
        );
        for (const messageId of messageIds) getAttention(chatId).forgetReactions(messageId);
        onChange();
      },
      () => {}, // the next opening retries
    );
    return () => {
      isCancelled = true;
    };
  }, [chatId]);

  // Once the whole history is loaded, reactions to messages that no longer exist count as seen.
  const isFullyLoaded = useMessageStore(({ byConversation }) => {
    const timeline = byConversation[chatId];
    return Boolean(timeline?.rows.length && !timeline.hasMoreOlder && !timeline.hasMoreNewer);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the server's response fills the set that is checked
  useEffect(() => {
    const unseen = unreadReactionMessageIds().get(chatId);
    if (!isFullyLoaded || !unseen?.size) return;
    const existingIds = new Set(rows.map(({ messageId }) => messageId));
    const missingIds = [...unseen].filter((messageId) => !existingIds.has(messageId));
    if (missingIds.length > 0) reportReactionsSeen(chatId, missingIds);
  }, [chatId, isFullyLoaded, rows, attentionRows]);

  const markSeen = (seen: MessageRow[]) => {
    const { changed, reacted } = getAttention(chatId).markSeen(seen, getInputs());
    if (reacted.length > 0) reportReactionsSeen(chatId, reacted);
    if (changed) refresh();
    for (const row of seen) {
      const { messageId } = row;
      if (!messageId || !reacted.includes(messageId)) continue;
      const emojis = new Set(getReactionsOfOthers(row, ownId).map(({ emoji }) => emoji));
      queueReactionEffectsUntilSettled(messageId, [...emojis], () => isInView(messageId));
    }
  };
  const goTo = (row: MessageRow | undefined) => {
    if (!row?.messageId) return;
    markSeen([row]);
    void jump(row.messageId);
  };
  return {
    ...attentionRows,
    /** Call this once the user has had time to see what is in view. */
    markVisibleSeen: () =>
      markSeen(rows.filter(({ messageId }) => messageId !== null && isInView(messageId))),
    goToMention: () => goTo(getOldest(attentionRows.mentions)),
    goToReaction: () => goTo(getOldest(attentionRows.reactions)),
    goToComments: () => {
      const post = getOldest(attentionRows.comments);
      if (!post) return;
      getAttention(chatId).markCommentsSeen(post);
      refresh();
      goTo(post);
    },
  };
}

function reportReactionsSeen(chatId: string, messageIds: string[]) {
  const unseen = unreadReactionMessageIds().get(chatId);
  for (const messageId of messageIds) unseen?.delete(messageId);
  markConversationReactionsSeen(chatId, messageIds).catch((error) =>
    log('mark seen failed', { chatId, error }),
  );
  if (!unseen?.size) void useConversationListStore.getState().setUnreadReaction(chatId, false);
}
