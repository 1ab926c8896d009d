/** What follows a phone's keyboard, as it comes and goes, stands below the root. */
export {
  KeyboardProvider as KeyboardRoot,
  useReanimatedKeyboardAnimation as useKeyboardMotion,
} from 'react-native-keyboard-controller';
