import { ownUserId } from '@/core/this-account';
import type { ImageGallery } from '@/features/media/image';
import { isImageAttachment } from '@/model/contents/attachments';
import type { MediaViewerActions } from '@/model/types/media';
import type { MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { groupReactions, reactionsToFile } from '../bubble/reactions';
import type { ChatView } from '../contract';
import { handleSendEdited, sendTextReply, sendVoiceReply } from '../sends/send-media';
import { takesFiles } from '../sends/staging';
import { authorLabel } from '../text/reply-quote';
import { confirmDelete } from './delete';
import { forwardMessage } from './forward';
import { mayReply } from './may-write';
import { messageRights } from './message-rights';
import { ownReaction, toggleReaction } from './react';
import { beginReply } from './reply-edit';

/** What can be done with a message while a viewer shows its picture or video. */
export function viewerActions(view: ChatView, row: MessageRow): MediaViewerActions {
  const state = view.store.getState();
  const { detail, people } = state;
  const can = messageRights(row, detail);
  const canDelete = row.isOwn && can.delete;
  const canReply = mayReply(view, row);
  const takesMedia = canReply && takesFiles(state);
  return {
    canDelete,
    senderName: authorLabel(row, detail, people),
    createdAt: row.createdAt,
    ownReactionEmoji: ownReaction(row),
    onReply: canReply ? () => beginReply(view, row) : undefined,
    onReplyText: canReply ? (text) => void sendTextReply(view, row, text) : undefined,
    onReplyVoice: takesMedia
      ? (uri, waveform, durationSeconds) => void sendVoiceReply(view, row, { uri, waveform, durationSeconds })
      : undefined,
    onDelete: canDelete ? () => confirmDelete(view, row) : undefined,
    onForward: can.forward ? () => forwardMessage(view, row) : undefined,
    onReact: can.react ? (emoji) => void toggleReaction(view, row, emoji) : undefined,
    onSendEdited: takesMedia
      ? (picture, caption) => void handleSendEdited(view, picture, caption)
      : undefined,
  };
}

/** Among several pictures each has reactions of its own. */
function picturesOf(view: ChatView, row: MessageRow) {
  const pictures = row.attachments.filter(isImageAttachment);
  if (pictures.length === 0) return [];
  const actions = viewerActions(view, row);
  return pictures.map((attachment) => {
    const { attachmentId } = attachment;
    if (pictures.length === 1 || !actions.onReact) return { attachment, actions };
    const ofPicture: MediaViewerActions = {
      ...actions,
      onReact: (emoji) => void toggleReaction(view, row, emoji, attachmentId),
      ownReactionEmoji: ownReaction(row, attachmentId),
      imageReactions: groupReactions(reactionsToFile(row, attachmentId), ownUserId()),
    };
    return { attachment, actions: ofPicture };
  });
}

export const loadedRows = ({ chatId }: ChatView): MessageRow[] =>
  useMessageStore.getState().byConversation[chatId]?.rows ?? [];

/** All pictures of the loaded history that is on show, in the order in which they were sent. */
export function chatGallery(view: ChatView, rows = view.timeline?.rows ?? loadedRows(view)): ImageGallery {
  const pictures = rows.toReversed().flatMap((row) => picturesOf(view, row));
  return {
    attachments: pictures.map(({ attachment }) => attachment),
    actionsByAttachment: pictures.map(({ actions }) => actions),
  };
}

/** The post above its comments belongs to another chat: one looks at its pictures, no more. */
export function galleryAround(view: ChatView, row: MessageRow): ImageGallery {
  if (row.messageId) return chatGallery(view);
  const attachments = row.attachments.filter(isImageAttachment);
  return { attachments, actionsByAttachment: attachments.map(() => null) };
}
