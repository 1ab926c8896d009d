import type { TextInputProps } from 'react-native';

/** Phones lead on to the next field by the keyboard's own button. */
export const leadsToNextField: Partial<TextInputProps> = { returnKeyType: 'next' };
