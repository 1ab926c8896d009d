import type { KeyboardTypeOptions } from 'react-native';
import { findPhoneCaret, phoneDigits } from '@/model/phone';

/**
 * Call this on every change of a text field: when the typed text is replaced by the formatted number,
 * browsers move the caret to the end.
 */
export function keepNumberCaret(keyboardType?: KeyboardTypeOptions) {
  if (keyboardType !== 'phone-pad' && keyboardType !== 'number-pad') return;
  const field = document.activeElement as HTMLInputElement;
  const { value, selectionEnd } = field;
  if (selectionEnd == null) return; // filled in by a password manager, not typed
  const digitsAfter = phoneDigits(value.slice(selectionEnd)).length;
  // Deferred until the formatted number has been rendered.
  queueMicrotask(() => {
    const caret = findPhoneCaret(field.value, digitsAfter);
    field.setSelectionRange(caret, caret);
  });
}
