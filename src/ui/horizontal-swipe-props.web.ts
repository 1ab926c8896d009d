import type { ViewStyle } from 'react-native';
import './horizontal-swipe-props.css';

/** Spread onto a view around horizontal gestures, so that touch still scrolls the lists inside. */
export const horizontalSwipeProps: object = { dataSet: { horizontalSwipes: '' } };

/** For each list inside: otherwise the browser takes every touch that begins on a scrollable list. */
export const swipedListStyle = { touchAction: 'pan-y' } as ViewStyle;
