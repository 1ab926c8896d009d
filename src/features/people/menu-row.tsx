import Feather from '@expo/vector-icons/Feather';
import type { ComponentProps } from 'react';
import { Pressable, Text, View } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

interface MenuRowProps {
  icon: ComponentProps<typeof Feather>['name'];
  iconBackground: string;
  title: string;
  titleColor?: string;
  subtitle: string;
  onPress(): void;
}

export function MenuRow({ icon, iconBackground, title, titleColor, subtitle, onPress }: MenuRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      accessibilityRole="button"
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
      onPress={onPress}
    >
      <View style={[styles.icon, { backgroundColor: iconBackground }]}>
        <Feather name={icon} size={17} color="#FFFFFF" />
      </View>
      <View style={styles.texts}>
        <Text style={[styles.title, titleColor ? { color: titleColor } : null]} numberOfLines={1}>
          {title}
        </Text>
        <Text style={styles.subtitle} numberOfLines={1}>
          {subtitle}
        </Text>
      </View>
      <Feather name="chevron-right" size={20} color={colors.textSecondary} />
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    minHeight: 60,
    paddingHorizontal: 14,
    paddingVertical: 9,
  },
  pressed: { backgroundColor: colors.fillSubtle },
  icon: { width: 32, height: 32, alignItems: 'center', justifyContent: 'center', borderRadius: 9 },
  texts: { flex: 1, gap: 1 },
  title: { color: colors.text, fontSize: 16 },
  subtitle: { color: colors.textSecondary, fontSize: 13 },
}));
