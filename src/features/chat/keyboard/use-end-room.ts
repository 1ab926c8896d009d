import { useChatState } from '../contract';
import { useKeyboardRoom } from './use-keyboard-room';

/** Returns how much of the timeline is covered by the composer and the keyboard below it. */
export const useEndRoom = () => useChatState((state) => state.composerHeight) + useKeyboardRoom();
