import { createStore } from 'zustand/vanilla';
import { hasUnsavedScreen } from '@/store/unsaved-work';

/** Windows above everything, for the post being written. */
export type ComposerWindow = 'poll' | 'video-note';

interface Composers {
  isOnFeed: boolean;
  /** The open sheet, identified by the number of its opening. */
  sheet: { nonce: number } | null;
  /** The composer is part of a wide page. */
  isInline: boolean;
}

interface ComposerActs {
  closeSheet(): void;
  endRecording(): void;
}

export type ComposerLifecycle = ReturnType<typeof createComposerLifecycle>;

/**
 * Decides when composers close. Keyboard, route and app state changes, and late endings of what was opened
 * from a composer, arrive in any order, and only some of them mean that the user has left.
 */
export function createComposerLifecycle({ closeSheet, endRecording }: ComposerActs) {
  const store = createStore<{ window: ComposerWindow | null }>()(() => ({ window: null }));
  let now: Composers = { isOnFeed: false, sheet: null, isInline: false };
  let hasKeyboard = false;
  /** Open menus, system pickers and permission prompts: they take the keyboard, or the whole screen. */
  let inFront = new Set<object>();
  /** The composer in which a recording was started: the sheet with this number, or the one in the page. */
  let recordedIn: number | 'page' | null = null;

  const isCovered = () => inFront.size > 0 || store.getState().window !== null;
  const hasRecorder = () =>
    now.isOnFeed && (recordedIn === 'page' ? now.isInline : now.sheet?.nonce === recordedIn);

  function suspendClosing(): () => void {
    hasKeyboard = false;
    const layers = inFront;
    const layer = {};
    layers.add(layer);
    return () => void layers.delete(layer);
  }

  return {
    store,
    suspendClosing,
    openWindow(window: ComposerWindow) {
      hasKeyboard = false;
      store.setState({ window });
    },
    closeWindow: () => store.setState({ window: null }),
    /** The recording ends when the composer now in front closes. */
    beginRecording() {
      recordedIn = now.sheet?.nonce ?? 'page';
    },

    change(changes: Partial<Composers>) {
      const before = now;
      now = { ...before, ...changes };
      if (now.sheet?.nonce !== before.sheet?.nonce) {
        hasKeyboard = false;
        inFront = new Set();
      }
      if (recordedIn !== null && !hasRecorder()) {
        recordedIn = null;
        endRecording();
      }
      if (now.isOnFeed || hasUnsavedScreen()) return; // an unfinished poll leads back to the feed
      store.setState({ window: null });
      if (now.sheet) closeSheet();
    },
    keyboardShown() {
      hasKeyboard = now.sheet !== null && !isCovered();
    },
    keyboardHidden() {
      const wasWriting = hasKeyboard;
      hasKeyboard = false;
      if (wasWriting) closeSheet();
    },
    appBecameInactive() {
      if (now.sheet && !isCovered()) closeSheet();
    },
  };
}
