import Feather from '@expo/vector-icons/Feather';
import { Pressable } from 'react-native';
import { useEmojiPanelTabStore } from '@/features/emoji/panel/panel-tab-store';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { useTheme } from '@/ui/theme/use-theme';

interface EmojiPanelButtonProps {
  isOpen: boolean;
  onPress(): void;
}

/** Switches between the emoji panel and the keyboard. */
export function EmojiPanelButton({ isOpen, onPress }: EmojiPanelButtonProps) {
  const { textSecondary } = useTheme().colors;
  return (
    <Pressable
      {...keepFocusOnPress}
      accessibilityRole="button"
      accessibilityLabel={isOpen ? 'Клавиатура' : 'Эмодзи, GIF и стикеры'}
      aria-expanded={isOpen}
      style={{ width: 36, height: 36, alignItems: 'center', justifyContent: 'center' }}
      onPress={onPress}
    >
      {isOpen ? (
        <MaterialCommunityIcons name="keyboard-outline" size={24} color={textSecondary} />
      ) : (
        <EmojiPanelButtonIcon color={textSecondary} />
      )}
    </Pressable>
  );
}

/** Shows which tab the panel will open with. */
function EmojiPanelButtonIcon({ color }: { color: string }) {
  const tab = useEmojiPanelTabStore((state) => state.tab);
  if (tab === 'gif') return <MaterialCommunityIcons name="file-gif-box" size={28} color={color} />;
  if (tab === 'sticker') return <MaterialCommunityIcons name="sticker-emoji" size={24} color={color} />;
  return <Feather name="smile" size={22} color={color} />;
}
