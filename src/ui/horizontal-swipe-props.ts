import type { ViewStyle } from 'react-native';

/** Phones scroll a list under a horizontal gesture on their own. */
export const horizontalSwipeProps: object = {};
export const swipedListStyle: ViewStyle = {};
