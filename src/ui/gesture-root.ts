/** Gestures are only recognised below this component. */
export { GestureHandlerRootView as GestureRoot } from 'react-native-gesture-handler';
