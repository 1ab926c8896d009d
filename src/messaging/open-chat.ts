import type { ConversationDetail } from './types';

export interface ChatOpenOptions {
  /** A message to jump to and highlight. */
  messageId?: string;
  /** The open comes from a notification: the unread position wins over `messageId`. */
  fromPush?: boolean;
  search?: boolean;
  /** Replaces the route in front instead of pushing one. */
  replace?: boolean;
  from?: string;
}

const unfinished = (): never => {
  throw new Error('not there yet');
};

export const openChatScreen: (conversationId: string, options?: ChatOpenOptions) => Promise<void> =
  unfinished;
export const openOrDraftDirectChat: (
  userId: string,
  spaceId?: string | null,
  options?: { inThisSpace?: boolean },
) => Promise<void> = unfinished;
export const resolveDirectConversationId: (userId: string, spaceId?: string | null) => Promise<string> =
  unfinished;
export const prepareConversationOpenDetail: (conversationId: string) => Promise<ConversationDetail | null> =
  unfinished;
export const getPreparedConversationOpenDetail: (conversationId: string) => ConversationDetail | null =
  unfinished;
