import type { MessageRow } from './types/timeline';

/** Fields of a row whose message is only text. */
export const PLAIN_ROW = {
  editedAt: null,
  isDeleted: false,
  decodeStatus: 'decoded',
  replyToMessageId: null,
  forwardedFromSenderId: null,
  pendingAttachments: [],
  attachmentTransferIds: [],
  systemNoticeType: null,
  systemNoticePayload: null,
  retryCount: 0,
  errorMessage: null,
  reactions: [],
  discussionConversationId: null,
  discussionCommentCount: null,
  discussionUnreadCount: null,
} satisfies Partial<MessageRow>;
