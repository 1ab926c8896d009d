/** Gestures are recognised below it only. */
export { GestureHandlerRootView as GestureRoot } from 'react-native-gesture-handler';
