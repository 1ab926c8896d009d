import './horizontal-swipe-props.css';

/** Spread onto a view around horizontal gestures, so that touch still scrolls the lists inside. */
export const horizontalSwipeProps: object = { dataSet: { horizontalSwipes: '' } };
