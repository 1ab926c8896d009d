import type { TextInputProps } from 'react-native';

const FIELDS = 'input:not([type=hidden]):not(:disabled), textarea:not(:disabled)';

function focusNext({ target }: { target: unknown }) {
  const fields = [...document.querySelectorAll<HTMLElement>(FIELDS)];
  fields[fields.indexOf(target as HTMLElement) + 1]?.focus();
}

/** For a field of a form that is not its last: Enter leads to the next one. */
export const leadsToNextField: Partial<TextInputProps> = {
  returnKeyType: 'next',
  submitBehavior: 'submit',
  onSubmitEditing: focusNext as unknown as TextInputProps['onSubmitEditing'],
};
