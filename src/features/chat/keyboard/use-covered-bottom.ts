import { useChatState } from '../chat-view';
import { useKeyboardInset } from './use-keyboard-inset';

/** Returns how much of the timeline is covered by the composer and the keyboard below it. */
export const useCoveredBottom = () => useChatState((state) => state.composerHeight) + useKeyboardInset();
