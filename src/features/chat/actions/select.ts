import { isImageAttachment } from '@/model/contents/attachments';
import type { MessageRow } from '@/model/types/timeline';
import { hapticLongPress } from '@/ui/haptics';
import type { ChatView, ChatViewState } from '../chat-view';
import { closeMessageMenu, isInvitation } from './open-menu';

export function enterSelection(view: ChatView, row: MessageRow) {
  if (!row.messageId || isInvitation(row)) return;
  hapticLongPress();
  closeMessageMenu(view);
  view.store.setState({ selectedIds: new Set([row.messageId]), selectedImages: {} });
}

export function toggleSelected(view: ChatView, row: MessageRow) {
  const { selectedIds } = view.store.getState();
  if (row.messageId && !isInvitation(row)) setSelected(view, row.messageId, !selectedIds?.has(row.messageId));
}

/** Selects or deselects a message. Deselecting the last one ends selection mode. */
function setSelected(view: ChatView, messageId: string, isSelected: boolean, imageIds?: string[]) {
  view.store.setState(({ selectedIds, selectedImages }) => {
    const ids = new Set(selectedIds);
    if (isSelected) ids.add(messageId);
    else ids.delete(messageId);
    const { [messageId]: _, ...otherImages } = selectedImages ?? {};
    return {
      selectedIds: ids.size > 0 ? ids : null,
      selectedImages: imageIds ? { ...otherImages, [messageId]: imageIds } : otherImages,
    };
  });
}

export const unselect = (view: ChatView, messageId: string) => setSelected(view, messageId, false);

const getImageIds = ({ attachments }: MessageRow) =>
  attachments.filter(isImageAttachment).map(({ attachmentId }) => attachmentId);

/** Other people's messages can only be selected as a whole. */
export const canSelectImages = (row: MessageRow) => row.isOwn && row.messageId !== null;

export function isImageSelected(
  { selectedIds, selectedImages }: ChatViewState,
  { messageId }: MessageRow,
  attachmentId: string,
): boolean {
  if (!messageId || !selectedIds?.has(messageId)) return false;
  return selectedImages?.[messageId]?.includes(attachmentId) ?? true;
}

export function toggleImageSelected(view: ChatView, row: MessageRow, attachmentId: string) {
  if (!row.messageId) return;
  const state = view.store.getState();
  const imageIds = getImageIds(row);
  const selectedImageIds = imageIds.filter((id) => {
    const wasSelected = isImageSelected(state, row, id);
    return id === attachmentId ? !wasSelected : wasSelected;
  });
  const isPartial = selectedImageIds.length > 0 && selectedImageIds.length < imageIds.length;
  setSelected(view, row.messageId, selectedImageIds.length > 0, isPartial ? selectedImageIds : undefined);
}
