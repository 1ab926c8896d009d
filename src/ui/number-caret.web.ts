import { type ComponentRef, type RefObject, useLayoutEffect, useRef } from 'react';
import type { TextInput } from 'react-native';
import { caretInPhone, phoneDigits } from '@/model/phone';

type FieldRef = RefObject<ComponentRef<typeof TextInput> | null>;
const inputOf = (ref: FieldRef) => ref.current as unknown as HTMLInputElement;

/** Fields whose digits are put into groups. */
export const isNumberField = (keyboardType: unknown) =>
  keyboardType === 'phone-pad' || keyboardType === 'number-pad';

/** A browser moves the caret to the end when what was typed comes back in groups. */
export function useNumberCaret(number: string) {
  const ref = useRef<ComponentRef<typeof TextInput>>(null);
  const digitsBehind = useRef<number | null>(null);
  useLayoutEffect(() => {
    if (digitsBehind.current === null) return;
    const caret = caretInPhone(number, digitsBehind.current);
    digitsBehind.current = null;
    inputOf(ref).setSelectionRange(caret, caret);
  }, [number]);
  return {
    ref,
    /** With each change, before the number is drawn. */
    keepCaret() {
      const { value, selectionEnd } = inputOf(ref);
      digitsBehind.current = phoneDigits(value.slice(selectionEnd ?? value.length)).length;
    },
  };
}
