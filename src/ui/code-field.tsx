import { type ComponentRef, type Ref, useEffect, useImperativeHandle, useRef } from 'react';
import { Pressable, Text, TextInput, View } from 'react-native';
import { CODE_LENGTH, extractCode } from '@/model/account-rules';
import { makeStyles } from './theme/make-styles';

interface CodeFieldProps {
  code: string;
  onChange(digits: string): void;
  /** Called on Enter. */
  onSubmit?(): void;
  /** The field takes the focus as soon as it is enabled. */
  disabled?: boolean;
  ref?: Ref<{ focus(): void }>;
}

/** A field for a code from an email: boxes in front of one hidden input, which the system can fill in. */
export function CodeField({ code, onChange, onSubmit, disabled = false, ref }: CodeFieldProps) {
  const styles = useStyles();
  const field = useRef<ComponentRef<typeof TextInput>>(null);
  useImperativeHandle(ref, () => ({ focus: () => field.current?.focus() }));
  useEffect(() => {
    if (!disabled) field.current?.focus();
  }, [disabled]);
  return (
    <Pressable accessible={false} tabIndex={-1} style={styles.boxes} onPress={() => field.current?.focus()}>
      {Array.from({ length: CODE_LENGTH }, (_, index) => (
        <View
          // biome-ignore lint/suspicious/noArrayIndexKey: a box is defined by its position
          key={index}
          style={[styles.box, index === code.length && !disabled && styles.nextBox]}
          aria-hidden
        >
          <Text style={styles.digit}>{code[index] ?? '_'}</Text>
        </View>
      ))}
      {/* No `maxLength`: it would truncate a code that is pasted with spaces. */}
      <TextInput
        ref={field}
        value={code}
        editable={!disabled}
        onChangeText={(text) => onChange(extractCode(text))}
        onSubmitEditing={onSubmit}
        keyboardType="number-pad"
        textContentType="oneTimeCode"
        autoComplete="one-time-code"
        accessibilityLabel="Код из письма"
        style={styles.field}
        autoFocus={!disabled}
        caretHidden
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
  // Covers the boxes, so that pasting with a long press works, too.
  field: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0, opacity: 0 },
}));
