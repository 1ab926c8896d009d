import type { KeyboardTypeOptions } from 'react-native';
import { findPhoneCaret, phoneDigits } from '@/model/phone';

/**
 * Call this on every change of a text field: a browser moves the caret to the end when the typed digits come
 * back in groups.
 */
export function keepNumberCaret(keyboardType?: KeyboardTypeOptions) {
  if (keyboardType !== 'phone-pad' && keyboardType !== 'number-pad') return;
  const field = document.activeElement as HTMLInputElement;
  const { value, selectionEnd } = field;
  if (selectionEnd == null) return; // filled in by a password manager, not typed
  const digitsAfter = phoneDigits(value.slice(selectionEnd)).length;
  // By then the number has been rendered.
  queueMicrotask(() => {
    const caret = findPhoneCaret(field.value, digitsAfter);
    field.setSelectionRange(caret, caret);
  });
}
