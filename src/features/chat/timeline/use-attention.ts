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
  mentionsUser,
  reactionsOfOthers,
} from './attention';

const log = createDevLogger('attention');
const NOTHING: AttentionRows = { mentions: [], reactions: [], comments: [] };

const worldChats = perAccountAndMode(() => new Map<string, ChatAttention>());

function attentionOf(chatId: string): ChatAttention {
  const known = worldChats().get(chatId) ?? new ChatAttention();
  worldChats().set(chatId, known);
  return known;
}

const oldest = (rows: MessageRow[]) => rows.at(-1);

/** Finds what needs the user's attention elsewhere: mentions, reactions, and comments on their posts. */
export function useAttention(
  rows: MessageRow[],
  readBefore: bigint,
  jump: (messageId: string) => Promise<boolean>,
  isInView: (messageId: string) => boolean,
) {
  const { chatId } = useChatView();
  const ownId = useAuthStore((state) => state.user?.id ?? null);
  const mentions = useChatState(({ people }) => people.mentions);
  const [found, setFound] = useState(NOTHING);

  const inputs = (): AttentionInputs => ({
    mentionsReader: (row) => mentionsUser(row.renderText, mentions, ownId),
    ownId,
    readTo: ownReadMark(chatId) ?? readBefore,
    unseenReactions: unreadReactionMessageIds().get(chatId) ?? new Set(),
  });
  const look = useEffectEvent(() => setFound(attentionOf(chatId).find(rows, inputs())));
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them can change what is found
  useEffect(() => look(), [rows, mentions]);

  useEffect(() => {
    if (isDecoyConversationId(chatId)) return;
    let dropped = false;
    getUnseenReactionMessageIds(chatId).then(
      (messageIds) => {
        if (dropped || messageIds.length === 0) return;
        unreadReactionMessageIds().set(
          chatId,
          new Set([...(unreadReactionMessageIds().get(chatId) ?? []), ...messageIds]),
        );
        for (const messageId of messageIds) attentionOf(chatId).forgetReactions(messageId);
        look();
      },
      () => {}, // the next opening retries
    );
    return () => {
      dropped = true;
    };
  }, [chatId]);

  // Once the whole history is loaded, reactions to messages that no longer exist count as seen.
  const isWhole = useMessageStore(({ byConversation }) => {
    const timeline = byConversation[chatId];
    return Boolean(timeline?.rows.length && !timeline.hasMoreOlder && !timeline.hasMoreNewer);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the server's response fills the set that is checked
  useEffect(() => {
    const unseen = unreadReactionMessageIds().get(chatId);
    if (!isWhole || !unseen?.size) return;
    const shown = new Set(rows.map(({ messageId }) => messageId));
    const gone = [...unseen].filter((messageId) => !shown.has(messageId));
    if (gone.length > 0) reportSeen(chatId, gone);
  }, [chatId, isWhole, rows, found]);

  const see = (seen: MessageRow[]) => {
    const { changed, reacted } = attentionOf(chatId).see(seen, inputs());
    if (reacted.length > 0) reportSeen(chatId, reacted);
    if (changed) setFound(attentionOf(chatId).find(rows, inputs()));
    for (const row of seen) {
      const { messageId } = row;
      if (!messageId || !reacted.includes(messageId)) continue;
      const emojis = new Set(reactionsOfOthers(row, ownId).map(({ emoji }) => emoji));
      queueReactionEffectsUntilSettled(messageId, [...emojis], () => isInView(messageId));
    }
  };
  const goTo = (row: MessageRow | undefined) => {
    if (!row?.messageId) return;
    see([row]);
    void jump(row.messageId);
  };
  return {
    ...found,
    /** Called when the user looks at what is in view. */
    seeInView: () => see(rows.filter(({ messageId }) => messageId !== null && isInView(messageId))),
    goToMention: () => goTo(oldest(found.mentions)),
    goToReaction: () => goTo(oldest(found.reactions)),
    goToComments: () => {
      const post = oldest(found.comments);
      if (!post) return;
      attentionOf(chatId).seeComments(post);
      setFound(attentionOf(chatId).find(rows, inputs()));
      goTo(post);
    },
  };
}

function reportSeen(chatId: string, messageIds: string[]) {
  const unseen = unreadReactionMessageIds().get(chatId);
  for (const messageId of messageIds) unseen?.delete(messageId);
  markConversationReactionsSeen(chatId, messageIds).catch((error) =>
    log('mark seen failed', { chatId, error }),
  );
  if (!unseen?.size) void useConversationListStore.getState().setUnreadReaction(chatId, false);
}
