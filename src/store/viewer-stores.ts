import { createAccountStore } from '@/core/account-store';
import type { MessageAttachment } from '@/model/contents/attachments';
import type { AvatarSet, MediaViewerActions } from '@/model/types/media';

type ActionsByAttachment = (MediaViewerActions | null)[];

interface ImageViewerState {
  /** Displayed one at a time over the whole window. The viewer is closed when this is null or empty. */
  attachments: MessageAttachment[] | null;
  initialIndex: number;
  /** One per attachment. The view that opened the viewer may replace them while the images stay the same. */
  actionsByAttachment: ActionsByAttachment;
  /** Attachments whose message was deleted while the viewer was open. They keep their positions. */
  deletedIds: ReadonlySet<string>;
  open(
    attachments: MessageAttachment[],
    initialIndex: number,
    actionsByAttachment?: ActionsByAttachment,
  ): void;
  close(): void;
}

export const useImageViewerStore = createAccountStore<ImageViewerState>((set) => ({
  attachments: null,
  initialIndex: 0,
  actionsByAttachment: [],
  deletedIds: new Set(),
  open: (attachments, initialIndex, actionsByAttachment = attachments.map(() => null)) =>
    set({ attachments, initialIndex, actionsByAttachment, deletedIds: new Set() }),
  close: () => set({ attachments: null, actionsByAttachment: [] }),
}));

interface VideoViewerState {
  attachment: MessageAttachment | null;
  actions: MediaViewerActions | null;
  /** Its message was deleted while the viewer was open. */
  isDeleted: boolean;
  open(attachment: MessageAttachment, actions?: MediaViewerActions | null): void;
  close(): void;
}

export const useVideoViewerStore = createAccountStore<VideoViewerState>((set) => ({
  attachment: null,
  actions: null,
  isDeleted: false,
  open: (attachment, actions = null) => set({ attachment, actions, isDeleted: false }),
  close: () => set({ attachment: null, actions: null }),
}));

/**
 * Hides the files of deleted messages in the open viewers. Files in `remaining` stay, because a forwarded
 * message shares them with the original. Files that have actions stay, too: a chat removes the actions of its
 * deleted messages first, so these belong to another message.
 */
export function removeFromViewers(
  deleted: readonly MessageAttachment[],
  remaining: readonly MessageAttachment[] = [],
) {
  const ids = new Set(deleted.map(({ attachmentId }) => attachmentId));
  for (const { attachmentId } of remaining) ids.delete(attachmentId);
  const { attachments, actionsByAttachment, deletedIds } = useImageViewerStore.getState();
  const newlyDeletedIds = (attachments ?? [])
    .filter((_, index) => !actionsByAttachment[index])
    .map(({ attachmentId }) => attachmentId)
    .filter((id) => ids.has(id) && !deletedIds.has(id));
  if (newlyDeletedIds.length > 0) {
    useImageViewerStore.setState({ deletedIds: new Set([...deletedIds, ...newlyDeletedIds]) });
  }
  const { attachment: video, actions } = useVideoViewerStore.getState();
  if (video && ids.has(video.attachmentId) && !actions) useVideoViewerStore.setState({ isDeleted: true });
}

interface AvatarCropState {
  session: { imageUri: string; resolve(result: AvatarSet | null): void } | null;
  /** Resolves when the dialog has closed, with null if there is no new avatar. */
  open(imageUri: string): Promise<AvatarSet | null>;
  close(result?: AvatarSet | null): void;
}

export const useAvatarCropStore = createAccountStore<AvatarCropState>((set, get) => ({
  session: null,
  open: (imageUri) => new Promise((resolve) => set({ session: { imageUri, resolve } })),
  close(result = null) {
    get().session?.resolve(result);
    set({ session: null });
  },
}));

// The caller's promise must also settle when another dialog replaces this one, or when the account changes.
useAvatarCropStore.subscribe(({ session }, { session: previous }) => {
  if (previous !== session) previous?.resolve(null);
});
