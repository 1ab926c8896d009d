import type { TextInputProps } from 'react-native';

/**
 * More than 28 letters do not fit into a field on a narrow phone, so such a placeholder is displayed in a
 * smaller size.
 */
export const hasLongPlaceholder = ({ value, placeholder = '', multiline }: TextInputProps) =>
  !value && !multiline && placeholder.length > 28;
