/** The page itself ends above the keyboard. */
export { View as KeyboardRoom } from 'react-native';
