import type { ComponentProps } from 'react';
import { Pressable, View } from 'react-native';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { PillTabsScroller } from '@/ui/pill-tabs-scroller';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

type IconName = ComponentProps<typeof MaterialCommunityIcons>['name'];

const STICKER_QUICK_FILTERS: readonly { emoji: string; icon: IconName }[] = [
  { emoji: '\u2764', icon: 'heart-outline' },
  { emoji: '👍', icon: 'thumb-up-outline' },
  { emoji: '👎', icon: 'thumb-down-outline' },
  { emoji: '🎉', icon: 'party-popper' },
  { emoji: '👋', icon: 'hand-wave-outline' },
  { emoji: '😀', icon: 'emoticon-happy-outline' },
  { emoji: '😢', icon: 'emoticon-cry-outline' },
  { emoji: '😡', icon: 'emoticon-angry-outline' },
  { emoji: '😐', icon: 'emoticon-neutral-outline' },
  { emoji: '🤔', icon: 'head-question-outline' },
];

interface StickerQuickFiltersProps {
  selected: string | null;
  onChoose(emoji: string | null): void;
}

/** Buttons that search stickers by mood. */
export function StickerQuickFilters({ selected, onChoose }: StickerQuickFiltersProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.strip}>
      <PillTabsScroller keyboardShouldPersistTaps="handled">
        {STICKER_QUICK_FILTERS.map(({ emoji, icon }) => (
          <Pressable
            key={emoji}
            {...keepFocusOnPress}
            accessibilityRole="button"
            accessibilityLabel={emoji}
            aria-pressed={emoji === selected}
            style={[styles.button, emoji === selected && styles.selected]}
            onPress={() => onChoose(emoji === selected ? null : emoji)}
          >
            <MaterialCommunityIcons name={icon} size={19} color={colors.textSecondary} />
          </Pressable>
        ))}
      </PillTabsScroller>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  strip: { maxWidth: '66%' },
  button: { width: 30, height: 30, alignItems: 'center', justifyContent: 'center', borderRadius: 15 },
  selected: { backgroundColor: colors.fillSubtle },
}));
