import { useChatState } from '../contract';
import { useKeyboardRoom } from './use-keyboard-room';

/** What the composer covers of the messages, with the keyboard below it. */
export const useEndRoom = () => useChatState((state) => state.composerHeight) + useKeyboardRoom();
