import type { ReactNode } from 'react';
import { Pressable, Text, View } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';

interface SettingsRowProps {
  title: string;
  subtitle?: string;
  /** A switch or a spinner at the end of the row. */
  right?: ReactNode;
  onPress?(): void;
}

export function SettingsRow({ title, subtitle, right, onPress }: SettingsRowProps) {
  const styles = useStyles();
  const content = (
    <>
      <View style={styles.texts}>
        <Text style={styles.title}>{title}</Text>
        {subtitle ? <Text style={styles.subtitle}>{subtitle}</Text> : null}
      </View>
      {right}
    </>
  );
  // A disabled button around it would make a switch read as disabled too.
  if (!onPress) return <View style={styles.row}>{content}</View>;
  return (
    <Pressable
      accessibilityRole="button"
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
      onPress={onPress}
    >
      {content}
    </Pressable>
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
  },
  pressed: { backgroundColor: colors.fillSubtle },
  texts: { flex: 1, gap: 2 },
  title: { color: colors.text, fontSize: 16 },
  subtitle: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
}));
