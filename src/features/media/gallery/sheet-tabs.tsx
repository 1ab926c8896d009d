import Feather from '@expo/vector-icons/Feather';
import type { ComponentProps } from 'react';
import { Pressable, ScrollView, Text } from 'react-native';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

export interface SheetTab {
  icon: ComponentProps<typeof Feather>['name'];
  label: string;
  isActive?: boolean;
  onPress(): void;
}

/** Tabs along the bottom edge of the sheet. Each opens one of its pages, or a separate sheet. */
export function SheetTabs({ tabs }: { tabs: SheetTab[] }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <ScrollView
      role="tablist"
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="always"
      contentContainerStyle={styles.tabs}
    >
      {tabs.map(({ icon, label, isActive, onPress }) => {
        const color = isActive ? colors.accent : colors.textSecondary;
        return (
          <Pressable
            key={label}
            accessibilityRole="tab"
            aria-selected={isActive ?? false}
            style={pressFade(styles.tab)}
            onPress={onPress}
          >
            <Feather name={icon} size={22} color={color} />
            <Text style={[styles.label, { color }]}>{label}</Text>
          </Pressable>
        );
      })}
    </ScrollView>
  );
}

const useStyles = makeStyles(() => ({
  tabs: { flexGrow: 1, justifyContent: 'space-evenly', paddingHorizontal: 8 },
  tab: { minWidth: 72, alignItems: 'center', gap: 4, paddingHorizontal: 8, paddingVertical: 8 },
  label: { fontSize: 11, lineHeight: 14, fontWeight: '600' },
}));
