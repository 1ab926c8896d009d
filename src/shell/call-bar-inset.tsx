import type { ReactNode } from 'react';
import { useCallBarOffset } from '@/features/calls/minimized-call';
import { TopBarInset } from '@/ui/window-insets';

/**
 * Moves the content of screens below the call bar. The screens still extend to the edge of the window, so
 * that menus open at the touched position.
 */
export function CallBarInset({ children }: { children: ReactNode }) {
  return <TopBarInset height={useCallBarOffset()}>{children}</TopBarInset>;
}
