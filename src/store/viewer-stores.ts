import { createAccountStore } from '@/core/account-store';
import type { MessageAttachment } from '@/model/contents/attachments';
import type { AvatarSet, MediaViewerActions } from '@/model/types/media';

type ActionsByAttachment = (MediaViewerActions | null)[];

interface ImageViewerState {
  /** Shown one at a time over the whole window. Null or empty: the viewer is closed. */
  attachments: MessageAttachment[] | null;
  initialIndex: number;
  /** As many as attachments. Whoever opened the viewer may renew them while it shows the same pictures. */
  actionsByAttachment: ActionsByAttachment;
  /** Attachments whose message is gone while they are shown. They keep their places. */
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
  /** Its message is gone while it is shown. */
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
 * Nobody shall see these files any more, unless they are also among those that are left: a message that was forwarded has
 * the same ones. A chat takes their actions away first: with them they are of another message.
 */
export function dropFromViewers(
  files: readonly MessageAttachment[],
  left: readonly MessageAttachment[] = [],
) {
  const ids = new Set(files.map(({ attachmentId }) => attachmentId));
  for (const { attachmentId } of left) ids.delete(attachmentId);
  const { attachments, actionsByAttachment, goneIds } = useImageViewerStore.getState();
  const gone = (attachments ?? []).filter(
    ({ attachmentId }, index) => ids.has(attachmentId) && !actionsByAttachment[index],
  );
  if (gone.some(({ attachmentId }) => !goneIds.has(attachmentId))) {
    useImageViewerStore.setState({
      goneIds: new Set([...goneIds, ...gone.map(({ attachmentId }) => attachmentId)]),
    });
  }
  const { attachment: video, actions } = useVideoViewerStore.getState();
  if (video && ids.has(video.attachmentId) && !actions) useVideoViewerStore.setState({ isGone: true });
}

interface AvatarCropState {
  session: { imageUri: string; resolve(result: AvatarSet | null): void } | null;
  /** Answers when the dialog has closed: null when there is no new picture. */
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

// Whoever waits for a picture learns also of a dialog that gave way to another one, or went with the account.
useAvatarCropStore.subscribe(({ session }, { session: former }) => {
  if (former !== session) former?.resolve(null);
});
