import { useSyncExternalStore } from 'react';
import { View } from 'react-native';
import { loneEmoji } from '@/features/emoji/lone-emoji';
import { serializeMarkup } from '@/model/markup';
import { applyTextEdit, trimDoc } from '@/model/rich-text-editing';
import { lazyComponent, NoFallback } from '@/ui/lazy-component';
import { useChatState, useChatView } from '../../chat-view';
import { handleSendSticker } from '../../sends/send-media';
import { acceptsFiles } from '../../sends/staging';
import type { ComposerDocument } from '../composer-document';
import { setEmojiPanelOpen } from '../emoji-panel';
import { EmojiSuggestionBar } from './emoji-suggestion-bar';
import { getTypedWord } from './typed-text';

const StickerSuggestions = lazyComponent(
  () => import('@/features/emoji/sticker-suggestions').then((file) => file.StickerSuggestions),
  NoFallback,
);

interface FloatingSuggestionsProps {
  message: ComposerDocument;
  emojiSuggestions: string[];
  isEditing: boolean;
  /** Sends this text and clears the composer. */
  onSend(markup: string): void;
}

/** Floats above the messages: emoji for a word, stickers for an emoji. A choice is sent immediately. */
export function FloatingSuggestions(props: FloatingSuggestionsProps) {
  const { message, emojiSuggestions, isEditing, onSend } = props;
  const view = useChatView();
  const canSendStickers = useChatState(acceptsFiles) && !isEditing;
  const isRecording = useChatState((state) => state.isRecording);
  const emoji = useSyncExternalStore(message.subscribe, () => loneEmoji(message.doc.text));
  if (emojiSuggestions.length > 0) {
    return (
      <View pointerEvents="box-none" style={CONTAINER}>
        <EmojiSuggestionBar
          emojis={emojiSuggestions}
          onChoose={(chosen) => onSend(withEmoji(message, chosen))}
        />
      </View>
    );
  }
  if (!emoji || !canSendStickers || isRecording) return null;
  return (
    <View pointerEvents="box-none" style={CONTAINER}>
      <StickerSuggestions
        emoji={emoji}
        onSend={(sticker) => {
          message.replace('');
          setEmojiPanelOpen(view, false);
          void handleSendSticker(view, sticker);
        }}
      />
    </View>
  );
}

/** Returns the message with its first word replaced by the emoji. */
function withEmoji(message: ComposerDocument, emoji: string): string {
  const { doc } = message;
  const rest = doc.text.slice(getTypedWord(message)?.length);
  return serializeMarkup(trimDoc(applyTextEdit(doc, emoji + rest, 0)));
}

/** As wide as the composer's bar. */
const CONTAINER = { paddingHorizontal: 8 };
