import type { ReactNode } from 'react';
import { Text, TextInput, type TextInputProps, View } from 'react-native';
import { Card } from '@/ui/cards';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

type Look = 'plain' | 'required' | 'confirmed';

interface AccountSectionProps {
  label: string;
  /** Marked in red with a word, or drawn as confirmed. */
  look?: Look;
  /** At the end of the label's row. */
  right?: ReactNode;
  error?: string | null;
  children: ReactNode;
}

export function AccountSection({ label, look = 'plain', right, error, children }: AccountSectionProps) {
  const styles = useStyles();
  const required = look === 'required';
  return (
    <View>
      <View style={styles.labelRow}>
        <Text style={[styles.label, required && styles.required]}>
          {required ? `${label} • обязательно` : label}
        </Text>
        {right}
      </View>
      {children}
      {error ? <Text style={styles.error}>{error}</Text> : null}
    </View>
  );
}

/** One text field in a card of its own, or one of several. */
export function AccountInput({ look = 'plain', ...input }: TextInputProps & { look?: Look }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <TextInput
      accessibilityLabel={input.placeholder}
      placeholderTextColor={colors.textSecondary}
      {...input}
      style={[styles.input, input.multiline && styles.tall, look === 'confirmed' && styles.confirmed]}
    />
  );
}

export function InputCard({ look = 'plain', children }: { look?: Look; children: ReactNode }) {
  return <Card invalid={look === 'required'}>{children}</Card>;
}

export function FieldHint({ children, good }: { children: ReactNode; good?: boolean }) {
  const styles = useStyles();
  return <Text style={[styles.hint, good && styles.confirmed]}>{children}</Text>;
}

const useStyles = makeStyles((colors) => ({
  labelRow: { flexDirection: 'row', justifyContent: 'space-between', marginBottom: 8, marginHorizontal: 4 },
  label: { color: colors.textSecondary, fontSize: 13, fontWeight: '600' },
  required: { color: colors.danger },
  error: { marginTop: 6, marginLeft: 4, color: colors.danger, fontSize: 13 },
  input: { paddingHorizontal: 16, paddingVertical: 13, color: colors.text, fontSize: 16 },
  tall: { minHeight: 92, textAlignVertical: 'top' },
  confirmed: { color: colors.online },
  hint: { marginTop: 6, marginHorizontal: 4, color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
}));
