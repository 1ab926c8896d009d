import { useEffect, useState } from 'react';
import { afterNextFrame } from '@/ui/after-next-frame';

/**
 * Returns whether the list follows its end. Once the last page loads, the end of the loaded messages is the
 * end of the chat, but it counts only after that page has rendered: a user above it stays there.
 */
export function useFollowsEnd(isDetached: boolean): boolean {
  const [hasRendered, setRendered] = useState(!isDetached);
  useEffect(() => afterNextFrame(() => setRendered(!isDetached)), [isDetached]);
  return hasRendered && !isDetached;
}
