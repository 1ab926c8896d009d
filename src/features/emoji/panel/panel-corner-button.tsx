import Feather from '@expo/vector-icons/Feather';
import { Pressable, type PressableProps } from 'react-native';
import type { GlyphName } from '@/ui/glyphs';
import { hitArea } from '@/ui/hit-area';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

interface PanelCornerButtonProps extends PressableProps {
  icon: GlyphName;
  label: string;
}

/** Floats over the lower right corner of the panel. */
export function PanelCornerButton({ icon, label, ...press }: PanelCornerButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      {...keepFocusOnPress}
      {...hitArea(6)}
      {...press}
      accessibilityRole="button"
      accessibilityLabel={label}
      style={({ pressed }) => [styles.button, pressed && styles.pressed]}
    >
      <Feather name={icon} size={22} color={colors.text} />
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  button: {
    width: 46,
    height: 46,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 23,
    backgroundColor: colors.surfaceElevated,
    boxShadow: '0 2px 8px rgba(0,0,0,0.18)',
  },
  pressed: { opacity: 0.7 },
}));
