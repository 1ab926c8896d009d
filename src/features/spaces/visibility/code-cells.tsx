import { type ComponentRef, useEffect, useRef, useState } from 'react';
import { Pressable, Text, TextInput, View } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';

export const CODE_LENGTH = 6;

interface CodeCellsProps {
  value: string;
  disabled: boolean;
  /** Receives digits only. */
  onChange(digits: string): void;
}

/** Six cells under one invisible field, which the system can fill from the mail. */
export function CodeCells({ value, disabled, onChange }: CodeCellsProps) {
  const styles = useStyles();
  const field = useRef<ComponentRef<typeof TextInput>>(null);
  const [isFocused, setFocused] = useState(false);
  useEffect(() => {
    if (!disabled) field.current?.focus();
  }, [disabled]);
  const current = isFocused ? Math.min(value.length, CODE_LENGTH - 1) : -1;
  return (
    <Pressable accessible={false} tabIndex={-1} style={styles.cells} onPress={() => field.current?.focus()}>
      {Array.from({ length: CODE_LENGTH }, (_, index) => (
        <View
          // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its place
          key={index}
          style={[styles.cell, index < value.length && styles.filled, index === current && styles.current]}
        >
          <Text style={styles.digit}>{value[index] ?? ''}</Text>
        </View>
      ))}
      <TextInput
        ref={field}
        style={styles.field}
        value={value}
        editable={!disabled}
        onChangeText={(text) => onChange(text.replace(/\D/g, '').slice(0, CODE_LENGTH))}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        keyboardType="number-pad"
        textContentType="oneTimeCode"
        autoComplete="one-time-code"
        accessibilityLabel="Код из письма"
        maxLength={CODE_LENGTH}
        caretHidden
      />
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  cells: { flexDirection: 'row', alignSelf: 'center', gap: 8 },
  cell: {
    width: 44,
    height: 52,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
    borderWidth: 1.5,
    borderColor: colors.border,
    backgroundColor: colors.surface,
  },
  filled: { borderColor: colors.textSecondary },
  current: { borderColor: colors.accent },
  digit: { color: colors.text, fontSize: 22, fontWeight: '600' },
  field: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0, opacity: 0 },
}));
