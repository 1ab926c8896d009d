import { useBackPress } from '@/ui/back-press';
import type { CallWindowProps } from './call-window-props';

/** Phones find one's own picture, and make their small window, among the views of the app. */
export function CallWindow({ onMinimize, children }: CallWindowProps) {
  useBackPress(true, onMinimize);
  return children;
}
