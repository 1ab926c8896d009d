import type { ContentGestureProps } from './content-gesture-props';

/** Nothing to handle: touches on a frame reach only its page. */
export const ContentGesture = ({ children }: ContentGestureProps) => children;
