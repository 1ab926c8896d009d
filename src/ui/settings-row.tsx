import Feather from '@expo/vector-icons/Feather';
import type { ReactNode } from 'react';
import { ActivityIndicator, Pressable, Text, View } from 'react-native';
import { Glyph, type Icon } from '@/ui/glyph';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

export interface SettingsRowProps {
  icon?: Icon;
  /** Null for a plain icon, without a coloured tile. */
  iconBackground?: string | null;
  /** Colour of a plain icon. */
  iconColor?: string;
  /** An image that replaces the icon. */
  leading?: ReactNode;
  title: string;
  titleColor?: string;
  subtitle?: string;
  /** Number of items behind the row. */
  count?: number;
  /** For a row that opens another page. */
  chevron?: boolean;
  /** For one of several choices: whether it is selected. */
  chosen?: boolean;
  /** Shows the mark of the selected choice on a disc. */
  markOnDisc?: boolean;
  /** The row's action is in progress: it shows a spinner and ignores taps. */
  busy?: boolean;
  disabled?: boolean;
  /** A switch or a spinner at the end of the row. */
  right?: ReactNode;
  onPress?(): void;
}

export function SettingsRow({ onPress, disabled, ...props }: SettingsRowProps) {
  const styles = useStyles();
  const row = [styles.row, props.icon && styles.withIcon, disabled && styles.disabled];
  // Not a disabled button: screen readers would announce a switch inside it as disabled, too.
  if (!onPress) {
    return (
      <View style={row}>
        <RowContent {...props} />
      </View>
    );
  }
  return (
    <Pressable
      accessibilityRole={props.chosen === undefined ? 'button' : 'radio'}
      aria-checked={props.chosen}
      aria-busy={props.busy}
      disabled={disabled}
      style={({ pressed }) => [row, pressed && !props.busy && styles.pressed]}
      // While busy, the button is not disabled, because it would lose the keyboard focus.
      onPress={() => props.busy || onPress()}
    >
      <RowContent {...props} />
    </Pressable>
  );
}

function RowContent({
  leading,
  icon,
  iconBackground,
  iconColor,
  title,
  titleColor,
  subtitle,
  count,
  chevron,
  chosen,
  markOnDisc,
  busy,
  right,
}: Omit<SettingsRowProps, 'onPress' | 'disabled'>) {
  const styles = useStyles();
  const { colors } = useTheme();
  const isMenuEntry = icon && iconBackground !== null;
  const maxLines = isMenuEntry ? 1 : 0; // 0 is no limit: the texts of a switch are meant to be read
  return (
    <>
      {leading}
      {icon && iconBackground === null ? (
        <Glyph icon={icon} size={20} color={iconColor ?? colors.textSecondary} />
      ) : icon ? (
        <View style={[styles.icon, { backgroundColor: iconBackground ?? colors.accent }]}>
          <Glyph icon={icon} size={17} color={iconBackground ? '#FFFFFF' : colors.onAccent} />
        </View>
      ) : null}
      <View style={styles.texts}>
        <Text style={[styles.title, titleColor ? { color: titleColor } : null]} numberOfLines={maxLines}>
          {title}
        </Text>
        {subtitle ? (
          <Text style={styles.subtitle} numberOfLines={maxLines}>
            {subtitle}
          </Text>
        ) : null}
      </View>
      {count === undefined ? null : <Text style={styles.count}>{count.toLocaleString('ru-RU')}</Text>}
      {chosen ? <ChoiceMark onDisc={markOnDisc} /> : null}
      {right}
      {busy ? <ActivityIndicator size="small" color={colors.textSecondary} /> : null}
      {chevron ? <Feather name="chevron-right" size={20} color={colors.textSecondary} /> : null}
    </>
  );
}

function ChoiceMark({ onDisc }: { onDisc?: boolean }) {
  const styles = useStyles();
  const { colors } = useTheme();
  if (!onDisc) return <Feather name="check" size={20} color={colors.accent} />;
  return (
    <View style={styles.disc}>
      <Feather name="check" size={14} color={colors.onAccent} />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 60,
    paddingHorizontal: 16,
    paddingVertical: 10,
    outlineOffset: -2, // the card would cut off anything outside
  },
  withIcon: { gap: 14, paddingHorizontal: 14 },
  disabled: { opacity: 0.5 },
  pressed: { backgroundColor: colors.fillSubtle },
  icon: { width: 32, height: 32, alignItems: 'center', justifyContent: 'center', borderRadius: 9 },
  disc: {
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 11,
    backgroundColor: colors.accent,
  },
  texts: { flex: 1, gap: 2 },
  title: { color: colors.text, fontSize: 16 },
  subtitle: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  count: { color: colors.textSecondary, fontSize: 15 },
}));
