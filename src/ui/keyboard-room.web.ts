/** The page itself ends where a keyboard begins. */
export { View as KeyboardRoom } from 'react-native';
