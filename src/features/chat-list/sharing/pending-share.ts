import type { SharedMediaItem } from '@/platform/share-intent-types';

/** Text or files shared by another app. */
export interface PendingShare {
  text: string;
  items: SharedMediaItem[];
}

let pending: PendingShare | null = null;
let opener: (() => void) | null = null;

/** Keeps a share until the user has signed in and the share screen is open. A newer one replaces it. */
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

/** Sets the function that opens the share screen, and calls it right away if a share is pending. */
export function setShareOpener(open: () => void): () => void {
  opener = open;
  if (pending) open();
  return () => {
    if (opener === open) opener = null;
  };
}
