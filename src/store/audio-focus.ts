import { createAccountStore } from '@/core/account-store';
import { onCallStart } from './call-store';

interface VideoNotePlaybackState {
  playingAttachmentId: string | null;
  play(attachmentId: string): void;
  /** Does nothing if something else has already taken the slot. */
  stop(attachmentId: string): void;
}

/**
 * A single slot for everything audible: songs, voice messages, video notes and a video over the whole window.
 * Recordings and calls take it as well. Whatever loses the slot goes silent.
 */
export const useVideoNotePlaybackStore = createAccountStore<VideoNotePlaybackState>((set) => ({
  playingAttachmentId: null,
  play: (playingAttachmentId) => set({ playingAttachmentId }),
  stop: (attachmentId) =>
    set((state) => (state.playingAttachmentId === attachmentId ? { playingAttachmentId: null } : state)),
}));

onCallStart(() => useVideoNotePlaybackStore.getState().play('call'));

/**
 * Runs `callback` when anything other than `holder` takes the slot. Returns a function that stops listening.
 */
export const onAudioFocusLost = (holder: string, callback: () => void) =>
  useVideoNotePlaybackStore.subscribe(({ playingAttachmentId: current }) => {
    if (current !== null && current !== holder) callback();
  });

/**
 * For audio that has to be loaded first. Returns a function that reports whether it may still start: not if
 * anything else has taken the slot in the meantime.
 */
export function createAudioFocusCheck(): () => boolean {
  const holder = useVideoNotePlaybackStore.getState().playingAttachmentId;
  return () => {
    const { playingAttachmentId: current } = useVideoNotePlaybackStore.getState();
    return current === null || current === holder;
  };
}
