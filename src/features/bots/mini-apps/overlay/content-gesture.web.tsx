import type { ContentGestureProps } from './content-gesture-props';

/** Whoever touches a frame is heard by its page only. */
export const ContentGesture = ({ children }: ContentGestureProps) => children;
