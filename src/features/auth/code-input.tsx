import { type ComponentRef, type Ref, useImperativeHandle, useRef } from 'react';
import { Pressable, Text, TextInput, View } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';

export const CODE_LENGTH = 6;

interface CodeInputProps {
  code: string;
  onChange(code: string): void;
  onSubmit(): void;
  ref?: Ref<{ focus(): void }>;
}

/** Six boxes in front of one hidden field, which the system can fill from the mail. */
export function CodeInput({ code, onChange, onSubmit, ref }: CodeInputProps) {
  const styles = useStyles();
  const field = useRef<ComponentRef<typeof TextInput>>(null);
  useImperativeHandle(ref, () => ({ focus: () => field.current?.focus() }));
  return (
    <Pressable accessible={false} tabIndex={-1} style={styles.boxes} onPress={() => field.current?.focus()}>
      {Array.from({ length: CODE_LENGTH }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a box is its place
        <View key={index} style={[styles.box, index === code.length && styles.nextBox]}>
          <Text style={styles.digit}>{code[index] ?? '_'}</Text>
        </View>
      ))}
      <TextInput
        ref={field}
        value={code}
        onChangeText={(text) => onChange(text.slice(0, CODE_LENGTH).replace(/[^0-9]/g, ''))}
        onSubmitEditing={onSubmit}
        keyboardType="number-pad"
        textContentType="oneTimeCode"
        autoComplete="one-time-code"
        accessibilityLabel="Код из письма"
        maxLength={CODE_LENGTH}
        style={styles.field}
        autoFocus
      />
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  boxes: { flexDirection: 'row', justifyContent: 'space-between', gap: 8 },
  box: {
    flex: 1,
    height: 52,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
    borderWidth: 1.5,
    borderColor: colors.border,
    backgroundColor: colors.surfaceElevated,
  },
  nextBox: { borderColor: colors.accent },
  digit: { color: colors.text, fontSize: 22, fontWeight: '600' },
  // Lies over the boxes, so that pasting by a long press works too.
  field: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0, opacity: 0 },
}));
