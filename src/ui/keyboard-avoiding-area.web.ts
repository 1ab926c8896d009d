/** The page itself ends above the keyboard. */
export { View as KeyboardAvoidingArea } from 'react-native';
