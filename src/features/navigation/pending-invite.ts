import { readReloadItem, writeReloadItem } from '@/core/reload-state';

/** An invite opened while signed out; it waits for the next sign-in. */
export interface PendingInvite {
  kind: 'group' | 'space';
  token: string;
}

const STORAGE_KEY = 'invite';

let pendingInvite: PendingInvite | null = null;

/** Survives a reload: a phone may discard the page while a new user reads their mail. */
export function stashPendingInvite(invite: PendingInvite) {
  pendingInvite = invite;
  writeReloadItem(STORAGE_KEY, invite);
}

export function consumePendingInvite(): PendingInvite | null {
  const invite = pendingInvite ?? readReloadItem<PendingInvite>(STORAGE_KEY);
  pendingInvite = null;
  writeReloadItem(STORAGE_KEY, null);
  return invite;
}
