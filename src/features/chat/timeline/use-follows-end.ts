import { useEffect, useState } from 'react';
import { afterNextFrame } from '@/ui/after-next-frame';

/**
 * Whether the list follows what comes at its end. With the last page of a chat the end of the loaded messages becomes the
 * chat's own one: only once that is drawn does it count, as whoever stood above it stays there.
 */
export function useFollowsEnd(isDetached: boolean): boolean {
  const [isDrawn, setDrawn] = useState(!isDetached);
  useEffect(() => afterNextFrame(() => setDrawn(!isDetached)), [isDetached]);
  return isDrawn && !isDetached;
}
