import { createStore } from 'zustand/vanilla';
import { hasUnsavedScreen } from '@/store/unsaved-work';

/** Windows in front of the whole app, for the post being written. */
export type ComposerWindow = 'poll' | 'video-note';

interface ComposerState {
  isOnFeed: boolean;
  /** The open sheet. Each opening has its own `nonce`. */
  sheet: { nonce: number } | null;
  /** The composer is part of a wide page. */
  isInline: boolean;
}

interface ComposerActions {
  closeSheet(): void;
  endRecording(): void;
}

export type ComposerLifecycle = ReturnType<typeof createComposerLifecycle>;

/**
 * Decides when composers close. The keyboard, the route, the app state and the menus of a composer change in
 * any order, and only some of these changes mean that the user has left the composer.
 */
export function createComposerLifecycle({ closeSheet, endRecording }: ComposerActions) {
  const store = createStore<{ window: ComposerWindow | null }>()(() => ({ window: null }));
  let current: ComposerState = { isOnFeed: false, sheet: null, isInline: false };
  let isKeyboardOpen = false;
  /** Open menus, pickers and permission prompts. They hide the keyboard or make the app inactive. */
  let overlays = new Set<object>();
  /** The composer in which a recording was started: the sheet with this nonce, or the inline one. */
  let recordingComposer: number | 'inline' | null = null;

  const isCovered = () => overlays.size > 0 || store.getState().window !== null;
  const isRecordingComposerOpen = () =>
    current.isOnFeed &&
    (recordingComposer === 'inline' ? current.isInline : current.sheet?.nonce === recordingComposer);

  /** Until the returned function is called, neither the keyboard nor the app state closes the sheet. */
  function suspendClosing(): () => void {
    isKeyboardOpen = false;
    const overlay = {};
    overlays.add(overlay);
    return () => void overlays.delete(overlay);
  }

  return {
    store,
    suspendClosing,
    openWindow(window: ComposerWindow) {
      isKeyboardOpen = false;
      store.setState({ window });
    },
    closeWindow: () => store.setState({ window: null }),
    /** Ends the recording when the composer that is now open closes. */
    trackRecording() {
      recordingComposer = current.sheet?.nonce ?? 'inline';
    },

    update(changes: Partial<ComposerState>) {
      const previous = current;
      current = { ...previous, ...changes };
      if (current.sheet?.nonce !== previous.sheet?.nonce) {
        isKeyboardOpen = false;
        overlays = new Set();
      }
      if (recordingComposer !== null && !isRecordingComposerOpen()) {
        recordingComposer = null;
        endRecording();
      }
      // The browser's back button may leave the feed while the user is writing a poll. The poll window then
      // stays open, and creating the poll returns to the feed.
      if (current.isOnFeed || hasUnsavedScreen()) return;
      store.setState({ window: null });
      if (current.sheet) closeSheet();
    },
    keyboardShown() {
      isKeyboardOpen = current.sheet !== null && !isCovered();
    },
    keyboardHidden() {
      const wasKeyboardOpen = isKeyboardOpen;
      isKeyboardOpen = false;
      if (wasKeyboardOpen) closeSheet();
    },
    appBecameInactive() {
      if (current.sheet && !isCovered()) closeSheet();
    },
  };
}
