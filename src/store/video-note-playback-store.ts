import { createAccountStore } from '@/core/account-store';

interface VideoNotePlaybackState {
  playingAttachmentId: string | null;
  play(attachmentId: string): void;
  /** Whoever has lost the place already cannot take it from the next. */
  stop(attachmentId: string): void;
}

/** At most one video note plays at a time; a video over the whole screen takes the place, too. */
export const useVideoNotePlaybackStore = createAccountStore<VideoNotePlaybackState>((set) => ({
  playingAttachmentId: null,
  play: (playingAttachmentId) => set({ playingAttachmentId }),
  stop: (attachmentId) =>
    set((state) => (state.playingAttachmentId === attachmentId ? { playingAttachmentId: null } : state)),
}));
