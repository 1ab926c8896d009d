import type { ReactNode } from 'react';
import { useCallBarOffset } from '@/features/calls/minimized-call';
import { BelowBar } from '@/ui/window-insets';

/** The screens still extend to the edge of the window, so that menus open at the touched position. */
export function BelowCallBar({ children }: { children: ReactNode }) {
  return <BelowBar height={useCallBarOffset()}>{children}</BelowBar>;
}
