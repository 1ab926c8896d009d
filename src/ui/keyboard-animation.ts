/** Anything that follows a phone's keyboard as it opens and closes must be below the root. */
export {
  KeyboardProvider as KeyboardRoot,
  useReanimatedKeyboardAnimation as useKeyboardAnimation,
} from 'react-native-keyboard-controller';
