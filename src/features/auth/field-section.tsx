import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { ErrorLine } from '@/ui/error-line';
import { makeStyles } from '@/ui/theme/make-styles';

interface FieldSectionProps {
  label: string;
  /** Marks the label in red and as required. */
  required?: boolean;
  /** Content at the end of the label row. */
  right?: ReactNode;
  error?: string | null;
  children: ReactNode;
}

export function FieldSection({ label, required, right, error, children }: FieldSectionProps) {
  const styles = useStyles();
  return (
    <View>
      <View style={styles.labelRow}>
        <Text style={[styles.label, required && styles.required]}>
          {required ? `${label} • обязательно` : label}
        </Text>
        {right}
      </View>
      {children}
      <ErrorLine isBelowField text={error} />
    </View>
  );
}

interface FieldHintProps {
  /** Verified, invalid or available. */
  tone?: 'good' | 'bad' | 'accent';
  children: ReactNode;
}

export function FieldHint({ tone, children }: FieldHintProps) {
  const styles = useStyles();
  return <Text style={[styles.hint, tone && styles[tone]]}>{children}</Text>;
}

const useStyles = makeStyles((colors) => ({
  labelRow: { flexDirection: 'row', justifyContent: 'space-between', marginBottom: 8, marginHorizontal: 4 },
  label: { color: colors.textSecondary, fontSize: 13, fontWeight: '600' },
  required: { color: colors.danger },
  hint: { marginTop: 6, marginHorizontal: 4, color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  good: { color: colors.online },
  bad: { color: colors.danger },
  accent: { color: colors.accent },
}));
