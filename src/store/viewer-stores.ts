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
  open: (attachments, initialIndex, actionsByAttachment = attachments.map(() => null)) =>
    set({ attachments, initialIndex, actionsByAttachment }),
  close: () => set({ attachments: null, actionsByAttachment: [] }),
}));

interface VideoViewerState {
  attachment: MessageAttachment | null;
  actions: MediaViewerActions | null;
  open(attachment: MessageAttachment, actions?: MediaViewerActions | null): void;
  close(): void;
}

export const useVideoViewerStore = createAccountStore<VideoViewerState>((set) => ({
  attachment: null,
  actions: null,
  open: (attachment, actions = null) => set({ attachment, actions }),
  close: () => set({ attachment: null, actions: null }),
}));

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
