import { createStore } from 'zustand/vanilla';
import { hasUnsavedScreen } from '@/store/unsaved-work';

/** Windows over everything, for the post that is being written. */
export type ComposerWindow = 'poll' | 'video-note';

interface Composers {
  isOnFeed: boolean;
  /** The sheet that is up, by the number of its opening. */
  sheet: { nonce: number } | null;
  /** The composer that is part of a wide page. */
  isInline: boolean;
}

interface ComposerActs {
  closeSheet(): void;
  dropRecording(): void;
}

export type OpenComposers = ReturnType<typeof createOpenComposers>;

/**
 * What closes composers, and what only seems to: the keyboard, another route, the app in the background, and late ends of
 * what was opened from a composer come in any order.
 */
export function createOpenComposers({ closeSheet, dropRecording }: ComposerActs) {
  const store = createStore<{ window: ComposerWindow | null }>()(() => ({ window: null }));
  let now: Composers = { isOnFeed: false, sheet: null, isInline: false };
  let hasKeyboard = false;
  /** A menu, a picker of the system, a question for permission: they take the keyboard, or the whole screen. */
  let inFront = new Set<object>();
  /** The composer in which a recording was begun: the sheet of this number, or the one of the page. */
  let recordedIn: number | 'page' | null = null;

  const isCovered = () => inFront.size > 0 || store.getState().window !== null;
  const hasRecorder = () =>
    now.isOnFeed && (recordedIn === 'page' ? now.isInline : now.sheet?.nonce === recordedIn);

  function goInFront(): () => void {
    hasKeyboard = false;
    const layers = inFront;
    const layer = {};
    layers.add(layer);
    return () => void layers.delete(layer);
  }

  return {
    store,
    goInFront,
    openWindow(window: ComposerWindow) {
      hasKeyboard = false;
      store.setState({ window });
    },
    closeWindow: () => store.setState({ window: null }),
    /** It ends with the composer that is in front now. */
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
        dropRecording();
      }
      if (now.isOnFeed || hasUnsavedScreen()) return; // a poll that was begun leads back to the feed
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
    appLeft() {
      if (now.sheet && !isCovered()) closeSheet();
    },
  };
}
