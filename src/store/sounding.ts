import { createAccountStore } from '@/core/account-store';
import { onCallBegin } from './call-store';

interface VideoNotePlaybackState {
  playingAttachmentId: string | null;
  play(attachmentId: string): void;
  /** Whoever has lost the place already cannot take it from the next. */
  stop(attachmentId: string): void;
}

/**
 * One place for all that sounds: songs, voice messages, video notes and a video over the whole window. Recordings and calls
 * take it as well. Whoever loses it is silent.
 */
export const useVideoNotePlaybackStore = createAccountStore<VideoNotePlaybackState>((set) => ({
  playingAttachmentId: null,
  play: (playingAttachmentId) => set({ playingAttachmentId }),
  stop: (attachmentId) =>
    set((state) => (state.playingAttachmentId === attachmentId ? { playingAttachmentId: null } : state)),
}));

onCallBegin(() => useVideoNotePlaybackStore.getState().play('call'));

/** When anything but its holder takes the place. Returns what stops the listening. */
export const onPlaceLost = (holder: string, act: () => void) =>
  useVideoNotePlaybackStore.subscribe(({ playingAttachmentId: taken }) => {
    if (taken !== null && taken !== holder) act();
  });

/** For what has to be fetched first: the answer tells whether it may still begin, as nothing else has since. */
export function soundWatch(): () => boolean {
  const holder = useVideoNotePlaybackStore.getState().playingAttachmentId;
  return () => {
    const { playingAttachmentId: taken } = useVideoNotePlaybackStore.getState();
    return taken === null || taken === holder;
  };
}
