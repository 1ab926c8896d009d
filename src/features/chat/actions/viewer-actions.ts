import { ownUserId } from '@/core/current-account';
import type { ImageGallery } from '@/features/media/image';
import { deleteSharedItems } from '@/features/shared-media/delete-items';
import { isImageAttachment, type MessageAttachment } from '@/model/contents/attachments';
import type { MediaViewerActions } from '@/model/types/media';
import type { MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import type { ChatView } from '../chat-view';
import { getFileReactions, groupReactions } from '../rows/reactions';
import { getAuthorLabel } from '../rows/reply-quote';
import { handleSendEditedImage, sendTextReply, sendVoiceReply } from '../sends/send-media';
import { acceptsFiles } from '../sends/staging';
import { canReply } from './can-write';
import { confirmDelete } from './delete';
import { forwardMessage } from './forward';
import { getMessagePermissions } from './message-permissions';
import { getOwnReaction, toggleReaction } from './react';
import { beginReply, createReplyTarget } from './reply-edit';

/** Returns the actions of a viewer. Of several files, only the displayed one is deleted or forwarded. */
export function viewerActions(view: ChatView, row: MessageRow, file: MessageAttachment): MediaViewerActions {
  const state = view.store.getState();
  const { detail, people } = state;
  const can = getMessagePermissions(row, detail);
  const canDelete = row.isOwn && can.delete;
  const isReplyAllowed = canReply(view, row);
  const canReplyWithMedia = isReplyAllowed && acceptsFiles(state);
  const isOnlyFile = row.attachments.length === 1;
  const getReplyTarget = () => createReplyTarget(view, row, null);
  return {
    messageId: row.messageId,
    chatId: view.chatId,
    canDelete,
    senderName: getAuthorLabel(row, detail, people),
    createdAt: row.createdAt,
    ownReactionEmoji: getOwnReaction(row),
    onReply: isReplyAllowed ? () => beginReply(view, row) : undefined,
    onReplyText: isReplyAllowed ? (text) => void sendTextReply(view, getReplyTarget(), text) : undefined,
    onReplyVoice: canReplyWithMedia
      ? (uri, waveform, durationSeconds) =>
          void sendVoiceReply(view, getReplyTarget(), { uri, waveform, durationSeconds })
      : undefined,
    onDelete: canDelete
      ? () => (isOnlyFile ? confirmDelete(view, row) : deleteFile(view, row, file))
      : undefined,
    onForward: can.forward ? () => forwardMessage(view, { ...row, attachments: [file] }) : undefined,
    onReact: can.react ? (emoji) => void toggleReaction(view, row, emoji) : undefined,
    onSendEdited: canReplyWithMedia
      ? (image, caption) => void handleSendEditedImage(view, image, caption)
      : undefined,
  };
}

function deleteFile({ chatId }: ChatView, row: MessageRow, attachment: MessageAttachment) {
  const { senderId, createdAt } = row;
  const messageId = row.messageId!;
  const key = `${messageId}:${attachment.attachmentId}`;
  void deleteSharedItems([{ key, messageId, conversationId: chatId, senderId, createdAt, attachment }]);
}

/** In an album, each image has its own reactions. */
function getGalleryItems(view: ChatView, row: MessageRow) {
  const images = row.attachments.filter(isImageAttachment);
  return images.map((attachment) => {
    const { attachmentId } = attachment;
    const actions = viewerActions(view, row, attachment);
    if (images.length === 1 || !actions.onReact) return { attachment, actions };
    const imageActions: MediaViewerActions = {
      ...actions,
      onReact: (emoji) => void toggleReaction(view, row, emoji, attachmentId),
      ownReactionEmoji: getOwnReaction(row, attachmentId),
      imageReactions: groupReactions(getFileReactions(row, attachmentId), ownUserId()),
    };
    return { attachment, actions: imageActions };
  });
}

export const getLoadedRows = ({ chatId }: ChatView): MessageRow[] =>
  useMessageStore.getState().byConversation[chatId]?.rows ?? [];

/** Returns all images of the loaded history being displayed, in the order they were sent. */
export function getChatGallery(
  view: ChatView,
  rows = view.timeline?.rows ?? getLoadedRows(view),
): ImageGallery {
  const items = rows.toReversed().flatMap((row) => getGalleryItems(view, row));
  return {
    attachments: items.map(({ attachment }) => attachment),
    actionsByAttachment: items.map(({ actions }) => actions),
  };
}

/**
 * Returns the images to browse from a row. The post above its comments has no `messageId`, as it belongs to
 * another chat: its images can only be viewed.
 */
export function getGalleryForRow(view: ChatView, row: MessageRow): ImageGallery {
  if (row.messageId) return getChatGallery(view);
  const attachments = row.attachments.filter(isImageAttachment);
  return { attachments, actionsByAttachment: attachments.map(() => null) };
}
