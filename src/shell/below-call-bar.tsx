import type { ReactNode } from 'react';
import { useCallBarOffset } from '@/features/calls/minimized-call';
import { BelowBar } from '@/ui/window-insets';

/** The screens still reach to the window's edge, so that menus open where they were pressed. */
export function BelowCallBar({ children }: { children: ReactNode }) {
  return <BelowBar height={useCallBarOffset()}>{children}</BelowBar>;
}
