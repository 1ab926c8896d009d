import { useEffect } from 'react';
import { useMessageStore } from '@/store/message-store';
import { useImageViewerStore, useVideoViewerStore } from '@/store/viewer-stores';
import { chatGallery, loadedRows, viewerActions } from '../actions/viewer-actions';
import { type ChatView, useChatView } from '../contract';

/** An open viewer acts on the chat's messages as they are now: with older ones a reaction could not be taken back. */
export function useViewerRenewal() {
  const view = useChatView();
  useEffect(() => {
    renewActions(view); // of a viewer that is back after the lock
    return useMessageStore.subscribe(({ byConversation }, { byConversation: before }) => {
      if (byConversation[view.chatId]?.rows !== before[view.chatId]?.rows) renewActions(view);
    });
  }, [view]);
}

/** By attachment: pictures that have come meanwhile are not in the viewer. */
export function renewActions(view: ChatView) {
  const { attachments, actionsByAttachment } = useImageViewerStore.getState();
  if (attachments) {
    const gallery = chatGallery(view, loadedRows(view)); // the timeline is drawn with them only later
    const renewed = new Map(
      gallery.attachments.map(({ attachmentId }, index) => [
        attachmentId,
        gallery.actionsByAttachment[index],
      ]),
    );
    useImageViewerStore.setState({
      actionsByAttachment: actionsByAttachment.map(
        (actions, index) => actions && (renewed.get(attachments[index]!.attachmentId) ?? actions),
      ),
    });
  }
  const { attachment: video, actions } = useVideoViewerStore.getState();
  const row =
    actions &&
    loadedRows(view).find(({ attachments }) =>
      attachments.some(({ attachmentId }) => attachmentId === video?.attachmentId),
    );
  if (row && video) useVideoViewerStore.setState({ actions: viewerActions(view, row, video) });
}
