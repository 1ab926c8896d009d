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
  /** Attachments whose message was removed while they are displayed. They keep their positions. */
  goneIds: ReadonlySet<string>;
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
  goneIds: new Set(),
  open: (attachments, initialIndex, actionsByAttachment = attachments.map(() => null)) =>
    set({ attachments, initialIndex, actionsByAttachment, goneIds: new Set() }),
  close: () => set({ attachments: null, actionsByAttachment: [] }),
}));

interface VideoViewerState {
  attachment: MessageAttachment | null;
  actions: MediaViewerActions | null;
  /** Its message was removed while it is displayed. */
  isGone: boolean;
  open(attachment: MessageAttachment, actions?: MediaViewerActions | null): void;
  close(): void;
}

export const useVideoViewerStore = createAccountStore<VideoViewerState>((set) => ({
  attachment: null,
  actions: null,
  isGone: false,
  open: (attachment, actions = null) => set({ attachment, actions, isGone: false }),
  close: () => set({ attachment: null, actions: null }),
}));

/**
 * Hides files from the viewers, unless they are also in `left`: a forwarded message has the same ones. A chat
 * removes their actions first, since files that still have actions belong to another message.
 */
export function removeFromViewers(
  files: readonly MessageAttachment[],
  left: readonly MessageAttachment[] = [],
) {
  const ids = new Set(files.map(({ attachmentId }) => attachmentId));
  for (const { attachmentId } of left) ids.delete(attachmentId);
  const { attachments, actionsByAttachment, goneIds } = useImageViewerStore.getState();
  const removed = (attachments ?? []).filter(
    ({ attachmentId }, index) => ids.has(attachmentId) && !actionsByAttachment[index],
  );
  if (removed.some(({ attachmentId }) => !goneIds.has(attachmentId))) {
    useImageViewerStore.setState({
      goneIds: new Set([...goneIds, ...removed.map(({ attachmentId }) => attachmentId)]),
    });
  }
  const { attachment: video, actions } = useVideoViewerStore.getState();
  if (video && ids.has(video.attachmentId) && !actions) useVideoViewerStore.setState({ isGone: true });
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
