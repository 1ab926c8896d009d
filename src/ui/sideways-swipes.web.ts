import './sideways-swipes.css';

/** Spread onto a view around gestures that move sideways, so that fingers still scroll the lists in it. */
export const swipesSideways: object = { dataSet: { swipesSideways: '' } };
