import type { KeyboardTypeOptions } from 'react-native';
import { caretInPhone, phoneDigits } from '@/model/phone';

/**
 * To be called with each change of a text field: a browser moves the caret to the end when digits that were typed come
 * back in groups.
 */
export function keepNumberCaret(keyboardType?: KeyboardTypeOptions) {
  if (keyboardType !== 'phone-pad' && keyboardType !== 'number-pad') return;
  const field = document.activeElement as HTMLInputElement;
  const { value, selectionEnd } = field;
  if (selectionEnd == null) return; // a password manager fills in what nobody types
  const digitsBehind = phoneDigits(value.slice(selectionEnd)).length;
  // By then the number is drawn.
  queueMicrotask(() => {
    const caret = caretInPhone(field.value, digitsBehind);
    field.setSelectionRange(caret, caret);
  });
}
