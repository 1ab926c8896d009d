/** In a page gestures are recognised anywhere, and the first screens need no more of their package. */
export { View as GestureRoot } from 'react-native';
