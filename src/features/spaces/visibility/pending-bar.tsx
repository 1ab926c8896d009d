import Feather from '@expo/vector-icons/Feather';
import { Pressable, Text, View } from 'react-native';
import type { GlyphName } from '@/ui/glyphs';
import { hitArea } from '@/ui/hit-area';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

interface PendingBarProps {
  icon: GlyphName;
  text: string;
  actions: { label: string; onPress(): void; disabled?: boolean }[];
}

/** Bar below the list of spaces that shows what is still pending, with actions to finish it. */
export function PendingBar({ icon, text, actions }: PendingBarProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.bar}>
      <View style={styles.message}>
        <Feather name={icon} size={18} color={colors.accent} />
        <Text style={styles.text} numberOfLines={2}>
          {text}
        </Text>
      </View>
      <View style={styles.actions}>
        {actions.map(({ label, onPress, disabled }) => (
          <Pressable
            key={label}
            {...hitArea(10)}
            style={pressFade(disabled && styles.disabled)}
            accessibilityRole="button"
            disabled={disabled}
            onPress={onPress}
          >
            <Text style={styles.action}>{label}</Text>
          </Pressable>
        ))}
      </View>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  bar: {
    flexDirection: 'row',
    flexWrap: 'wrap', // on a phone, two actions wrap below the text
    alignItems: 'center',
    justifyContent: 'flex-end',
    columnGap: 16,
    rowGap: 10,
    paddingHorizontal: 16,
    paddingVertical: 12,
    borderTopWidth: 1,
    borderTopColor: colors.border,
    backgroundColor: colors.surfaceElevated,
  },
  message: { flex: 1, minWidth: 240, flexDirection: 'row', alignItems: 'center', gap: 12 },
  text: { flex: 1, color: colors.text, fontSize: 13, lineHeight: 18 },
  actions: { flexDirection: 'row', gap: 16 },
  action: { color: colors.accent, fontSize: 14, fontWeight: '600' },
  disabled: { opacity: 0.5 },
}));
