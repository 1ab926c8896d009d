import type { TextInputProps } from 'react-native';

/** Number of letters that fit into a field on a narrow phone. */
const MAX_REGULAR_LENGTH = 28;

/** Returns whether the field displays a placeholder that only fits in a smaller size. */
export const hasLongPlaceholder = ({ value, placeholder = '', multiline }: TextInputProps) =>
  !value && !multiline && placeholder.length > MAX_REGULAR_LENGTH;
