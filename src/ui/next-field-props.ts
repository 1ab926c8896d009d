import type { TextInputProps } from 'react-native';

/** Phones move on to the next field with the keyboard's own button. */
export const nextFieldProps: Partial<TextInputProps> = { returnKeyType: 'next' };
