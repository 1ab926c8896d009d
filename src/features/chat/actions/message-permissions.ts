import { serverNow } from '@/core/clock';
import { kindAllows } from '@/model/message-content';
import { computePollResults } from '@/model/poll-results';
import type { ConversationDetail } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';

const EDIT_WINDOW_MS = 86_400_000;

/** Returns whether an unsent message can return to the composer, which accepts only text and local files. */
export const canEditUnsent = (row: MessageRow): boolean =>
  kindAllows(row).edit && row.attachments.length === 0 && !row.feedQuote;

const isOpenPoll = ({ poll, reactions }: MessageRow) =>
  Boolean(poll && !computePollResults(poll, reactions, null).closed);

/** Returns the actions that the menu offers. The server enforces the actual permissions. */
export function getMessagePermissions(row: MessageRow, detail: ConversationDetail | null, now = serverNow()) {
  const isNotice = row.systemNoticeType !== null;
  const isCall = row.systemNoticeType === 'CALL';
  const isSent = row.messageId !== null && !row.isDeleted;
  const isGroup = detail?.type === 'group';
  const isAdmin = isGroup && (detail.myRole === 'OWNER' || detail.myRole === 'ADMIN');
  const allows = kindAllows(row);
  const isWithinEditWindow = Boolean(detail?.isSaved) || now - Date.parse(row.createdAt) < EDIT_WINDOW_MS;
  const hasThread = row.discussionConversationId !== null;
  return {
    react: isSent && !isNotice,
    pin: isSent && (detail?.type === 'direct' || isAdmin),
    stopPoll: isSent && (row.isOwn || isAdmin) && isOpenPoll(row),
    addToFeed:
      isSent &&
      !isNotice &&
      isGroup &&
      !detail.isChannel &&
      !detail.isSaved &&
      !detail.isDiscussionThread &&
      (row.isOwn || isAdmin),
    forward: isSent && allows.forward,
    copy: allows.copy,
    edit: isSent && row.isOwn && allows.edit && isWithinEditWindow,
    delete: isSent && ((row.isOwn && !isNotice) || isCall || Boolean(detail?.isChannel && isAdmin)),
    report: isSent && !row.isOwn && !isNotice && !detail?.isSaved,
    closeComments: hasThread && (row.isOwn || isAdmin),
    openComments:
      isSent &&
      !isNotice &&
      isGroup &&
      Boolean(detail.discussionsEnabled) &&
      (hasThread || (!detail.isChannel && (row.isOwn || isAdmin))),
  };
}
