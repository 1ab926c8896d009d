import { useIsFocused } from 'expo-router';
import { useEffect, useState } from 'react';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { lazyComponent } from '@/ui/lazy-component';
import { isMouseDevice } from '@/ui/pointer';
import { type ChatView, useChatState, useChatView } from '../chat-view';
import { handleSendGif, handleSendSticker } from '../sends/send-media';
import type { ComposerDocument } from './composer-document';

const EmojiPicker = lazyComponent(() =>
  import('@/features/emoji/panel/emoji-picker').then((file) => file.EmojiPicker),
);
/** Preloads the panel's bundle once the chat is displayed, so that it is ready for the first tap. */
const PRELOAD_DELAY_MS = 1000;

export const setEmojiPanelOpen = ({ store }: ChatView, emojiPanelOpen: boolean) =>
  store.setState((state) => (state.emojiPanelOpen === emojiPanelOpen ? state : { emojiPanelOpen }));

/** Returns whether the panel is open, and expanded over the messages. It always opens collapsed. */
export function useEmojiPanelState() {
  const isOpen = useChatState((state) => state.emojiPanelOpen);
  const isCovered = useChatState((state) => state.sheet !== null);
  const isVisible = useIsFocused() && !isCovered;
  const [isExpanded, setExpanded] = useState(false);
  useEffect(() => {
    if (!isOpen || !isVisible) setExpanded(false);
  }, [isOpen, isVisible]);
  useEffect(() => {
    const timer = setTimeout(() => void EmojiPicker.fetch(), PRELOAD_DELAY_MS);
    return () => clearTimeout(timer);
  }, []);
  return { isOpen, isExpanded: isOpen && isExpanded, setExpanded };
}

interface EmojiPanelProps {
  message: ComposerDocument;
  isExpanded: boolean;
  onExpandedChange(isExpanded: boolean): void;
}

/** Inserts emoji into the message; sends GIFs and stickers immediately. */
export function EmojiPanel({ message, isExpanded, onExpandedChange }: EmojiPanelProps) {
  const view = useChatView();
  const { bottom } = useSafeAreaInsets();
  return (
    <EmojiPicker
      onSelect={(emoji) => {
        message.insertText(emoji);
        if (isMouseDevice()) view.composer?.focus(); // the emoji may have been found by typing in the panel
      }}
      onBackspace={() => message.deleteBackward()}
      onSelectGif={(gif) => {
        setEmojiPanelOpen(view, false);
        void handleSendGif(view, gif);
      }}
      onSelectSticker={(sticker) => {
        setEmojiPanelOpen(view, false);
        void handleSendSticker(view, sticker);
      }}
      bottomInset={bottom}
      gifExpanded={isExpanded}
      onGifSearchFocusChange={onExpandedChange}
    />
  );
}
