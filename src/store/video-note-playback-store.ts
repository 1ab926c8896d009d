import { createAccountStore } from '@/core/account-store';

interface VideoNotePlaybackState {
  playingAttachmentId: string | null;
  play(attachmentId: string): void;
  /** Whoever has lost the place already cannot take it from the next. */
  stop(attachmentId: string): void;
}

/**
 * One place for all that sounds: video notes, a video over the whole screen, songs and voice messages. Calls and recordings
 * take it as well. Whoever loses it is silent.
 */
export const useVideoNotePlaybackStore = createAccountStore<VideoNotePlaybackState>((set) => ({
  playingAttachmentId: null,
  play: (playingAttachmentId) => set({ playingAttachmentId }),
  stop: (attachmentId) =>
    set((state) => (state.playingAttachmentId === attachmentId ? { playingAttachmentId: null } : state)),
}));
