import type { CallWindowProps } from './call-window-props';

/** Phones find one's own picture, and make their small window, among the views of the app. */
export const CallWindow = ({ children }: CallWindowProps) => children;
