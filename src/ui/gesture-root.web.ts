/** Browsers recognise gestures anywhere in a page, so the first screens need not load the gesture package. */
export { View as GestureRoot } from 'react-native';
