import { Pressable, Text, View } from 'react-native';
import { type ThemeMode, useThemeStore } from '@/store/theme-store';
import { SectionLabel } from '@/ui/section-label';
import { makeStyles } from '@/ui/theme/make-styles';
import { MiniChat } from '../wallpapers/mini-chat';

const MODES: { mode: ThemeMode; label: string }[] = [
  { mode: 'light', label: 'Светлая' },
  { mode: 'dark', label: 'Тёмная' },
  { mode: 'system', label: 'Системная' },
];

export function ThemeSection() {
  const styles = useStyles();
  const selectedMode = useThemeStore((state) => state.mode);
  return (
    <View>
      <SectionLabel>Тема</SectionLabel>
      <View style={styles.options}>
        {MODES.map(({ mode, label }) => (
          <Pressable
            key={mode}
            accessibilityRole="radio"
            accessibilityLabel={label}
            aria-checked={mode === selectedMode}
            style={styles.option}
            onPress={() => useThemeStore.getState().setMode(mode)}
          >
            <View style={[styles.tile, mode === selectedMode && styles.chosenTile]}>
              {mode === 'system' ? <BothSchemes /> : <MiniChat scheme={mode} />}
            </View>
            <Text style={[styles.label, mode === selectedMode && styles.chosenLabel]}>{label}</Text>
          </Pressable>
        ))}
      </View>
    </View>
  );
}

/** Previews one chat, light on the left and dark on the right. */
function BothSchemes() {
  const styles = useStyles();
  return (
    <View style={styles.halves}>
      <MiniChat scheme="light" fullWidth />
      <MiniChat scheme="dark" offsetHalf />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  options: { flexDirection: 'row', gap: 12 },
  option: { flex: 1, alignItems: 'center', gap: 8 },
  tile: {
    width: '100%',
    aspectRatio: 3 / 4,
    overflow: 'hidden',
    borderWidth: 2,
    borderColor: colors.border,
    borderRadius: 14,
  },
  chosenTile: { borderColor: colors.accent },
  halves: { flex: 1, flexDirection: 'row' },
  label: { color: colors.textSecondary, fontSize: 14 },
  chosenLabel: { color: colors.accent, fontWeight: '600' },
}));
