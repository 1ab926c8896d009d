import { router } from 'expo-router';
import { LEGACY_SPACE_ID } from '@/messaging/types';
import { useSpacesStore } from '@/store/spaces-store';
import { useWidePaneStore } from '@/ui/wide-layout';
import type { ChatView } from '../contract';

/** How the chat was reached decides where leaving it leads. */
export interface ChatOrigin {
  fromPush: boolean;
  fromFeed: boolean;
}

export function leaveChat(view: ChatView, { fromPush, fromFeed }: ChatOrigin) {
  const { detail } = view.store.getState();
  if (view.embedded) {
    const { discussionParentConversationId, discussionParentMessageId } = detail ?? {};
    if (detail?.isDiscussionThread && discussionParentConversationId) {
      useWidePaneStore.getState().select(discussionParentConversationId, discussionParentMessageId ?? null);
    } else {
      useWidePaneStore.getState().clear();
    }
    return;
  }
  if (fromPush) useSpacesStore.getState().setActiveSpace(detail?.spaceId ?? LEGACY_SPACE_ID);
  const toList = fromPush || Boolean(detail?.participant?.isBot && !fromFeed);
  if (!router.canGoBack()) router.replace('/chats');
  else if (toList) router.dismissTo('/chats');
  else router.back();
}
