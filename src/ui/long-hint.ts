import type { TextInputProps } from 'react-native';

/** More than 28 letters have no room in a field of a narrow phone: such a hint is drawn smaller. */
export const hasLongHint = ({ value, placeholder = '', multiline }: TextInputProps) =>
  !value && !multiline && placeholder.length > 28;
