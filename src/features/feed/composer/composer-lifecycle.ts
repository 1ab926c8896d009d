import { createStore } from 'zustand/vanilla';
import { hasUnsavedScreen } from '@/store/unsaved-work';

/** Windows above everything, for the post being written. */
export type ComposerWindow = 'poll' | 'video-note';

interface ComposersState {
  isOnFeed: boolean;
  /** The open sheet, identified by the number of its opening. */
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
 * Decides when composers close. Keyboard, route and app state changes, and late endings of what was opened
 * from a composer, arrive in any order, and only some of them mean that the user has left.
 */
export function createComposerLifecycle({ closeSheet, endRecording }: ComposerActions) {
  const store = createStore<{ window: ComposerWindow | null }>()(() => ({ window: null }));
  let current: ComposersState = { isOnFeed: false, sheet: null, isInline: false };
  let isKeyboardOpen = false;
  /** Open menus, system pickers and permission prompts: they take the keyboard, or the whole screen. */
  let overlays = new Set<object>();
  /** The composer in which a recording was started: the sheet with this number, or the one in the page. */
  let recordingComposer: number | 'page' | null = null;

  const isCovered = () => overlays.size > 0 || store.getState().window !== null;
  const isRecordingComposerOpen = () =>
    current.isOnFeed &&
    (recordingComposer === 'page' ? current.isInline : current.sheet?.nonce === recordingComposer);

  function suspendClosing(): () => void {
    isKeyboardOpen = false;
    const currentOverlays = overlays;
    const overlay = {};
    currentOverlays.add(overlay);
    return () => void currentOverlays.delete(overlay);
  }

  return {
    store,
    suspendClosing,
    openWindow(window: ComposerWindow) {
      isKeyboardOpen = false;
      store.setState({ window });
    },
    closeWindow: () => store.setState({ window: null }),
    /** The recording ends when the composer now in front closes. */
    trackRecording() {
      recordingComposer = current.sheet?.nonce ?? 'page';
    },

    update(changes: Partial<ComposersState>) {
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
      if (current.isOnFeed || hasUnsavedScreen()) return; // an unfinished poll leads back to the feed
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
