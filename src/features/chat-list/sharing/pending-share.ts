import type { SharedMediaItem } from '@/platform/share-intent-types';

/** What another app has shared: a text or files. */
export interface PendingShare {
  text: string;
  items: SharedMediaItem[];
}

let pending: PendingShare | null = null;
let opener: (() => void) | null = null;

/** It waits for a sign-in, and for the screen that sends it. A newer one takes its place. */
export function stashPendingShare(share: Partial<PendingShare>) {
  pending = { text: '', items: [], ...share };
  opener?.();
}

export const hasPendingShare = (): boolean => pending !== null;

export function consumePendingShare(): PendingShare | null {
  const share = pending;
  pending = null;
  return share;
}

/** Called at once when something waits, and for whatever comes. */
export function setShareOpener(open: () => void): () => void {
  opener = open;
  if (pending) open();
  return () => {
    if (opener === open) opener = null;
  };
}
