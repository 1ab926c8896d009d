import { useEffect } from 'react';
import type { MessageAttachment } from '@/model/contents/attachments';
import type { MediaViewerActions } from '@/model/types/media';
import { useMessageStore } from '@/store/message-store';
import { removeFromViewers, useImageViewerStore, useVideoViewerStore } from '@/store/viewer-stores';
import { getChatGallery, getLoadedRows, viewerActions } from '../actions/viewer-actions';
import { type ChatView, useChatView } from '../chat-view';

/** Updates an open viewer with the chat's messages: with outdated ones, a reaction could not be removed. */
export function useRefreshViewerActions() {
  const view = useChatView();
  useEffect(() => {
    refreshViewerActions(view); // for a viewer that is restored after unlocking
    return useMessageStore.subscribe((state, previous) => {
      const previousRows = previous.byConversation[view.chatId]?.rows;
      if (state.byConversation[view.chatId]?.rows !== previousRows) refreshViewerActions(view);
    });
  }, [view]);
}

/**
 * Updates the actions of each file in an open viewer. Matches files by id, not by position: images that have
 * arrived since it was opened are not in the viewer.
 */
export function refreshViewerActions(view: ChatView) {
  const rows = getLoadedRows(view); // newer than the rows of the timeline, which renders later
  const rowsById = new Map(rows.map((row) => [row.messageId, row]));
  const timeline = useMessageStore.getState().byConversation[view.chatId];
  const isFullyLoaded =
    timeline && !timeline.isLoadingInitial && !timeline.hasMoreOlder && !timeline.hasMoreNewer;
  /** Drops the actions of a file whose message is loaded without it, or missing from a fully loaded chat. */
  const keepUnlessRemoved = (actions: MediaViewerActions) => {
    const { messageId, chatId } = actions;
    const isRemoved = messageId && chatId === view.chatId && (isFullyLoaded || rowsById.has(messageId));
    return isRemoved ? null : actions;
  };
  /** Hides the file, unless its message cannot be decrypted right now and may still contain it. */
  const removeFileUnlessLocked = (file: MessageAttachment, { messageId }: MediaViewerActions) => {
    const row = rowsById.get(messageId ?? null);
    if (!row || row.isDeleted || row.decodeStatus === 'decoded') removeFromViewers([file]);
  };

  const { attachments, actionsByAttachment } = useImageViewerStore.getState();
  if (attachments) {
    const gallery = getChatGallery(view, rows);
    const updatedActions = new Map(
      gallery.attachments.map(({ attachmentId }, index) => [
        attachmentId,
        gallery.actionsByAttachment[index],
      ]),
    );
    const newActions = actionsByAttachment.map(
      (actions, index) =>
        actions && (updatedActions.get(attachments[index]!.attachmentId) ?? keepUnlessRemoved(actions)),
    );
    useImageViewerStore.setState({ actionsByAttachment: newActions });
    actionsByAttachment.forEach((actions, index) => {
      if (actions && !newActions[index]) removeFileUnlessLocked(attachments[index]!, actions);
    });
  }
  const { attachment: video, actions } = useVideoViewerStore.getState();
  if (!video || !actions) return;
  const row = rows.find((candidate) =>
    candidate.attachments.some(({ attachmentId }) => attachmentId === video.attachmentId),
  );
  const newActions = row ? viewerActions(view, row, video) : keepUnlessRemoved(actions);
  useVideoViewerStore.setState({ actions: newActions });
  if (!newActions) removeFileUnlessLocked(video, actions);
}
