import type { TextInputProps } from 'react-native';

const FIELDS = 'input:not([type=hidden]):not(:disabled), textarea:not(:disabled)';

function focusNext({ target }: { target: unknown }) {
  const fields = [...document.querySelectorAll<HTMLElement>(FIELDS)];
  fields[fields.indexOf(target as HTMLElement) + 1]?.focus();
}

/** For every field of a form except the last one: Enter moves on to the next. */
export const nextFieldProps: Partial<TextInputProps> = {
  returnKeyType: 'next',
  submitBehavior: 'submit',
  onSubmitEditing: focusNext as unknown as TextInputProps['onSubmitEditing'],
};
