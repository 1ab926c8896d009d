import { readNote, writeNote } from '@/core/notes';

/** An invite opened while signed out; it waits for the next sign-in. */
export interface PendingInvite {
  kind: 'group' | 'space';
  token: string;
}

const NOTE = 'invite';

let pending: PendingInvite | null = null;

/** Survives a reload: a phone may discard the page while a new user reads their mail. */
export function stashPendingInvite(invite: PendingInvite) {
  pending = invite;
  writeNote(NOTE, invite);
}

export function consumePendingInvite(): PendingInvite | null {
  const invite = pending ?? readNote<PendingInvite>(NOTE);
  pending = null;
  writeNote(NOTE, null);
  return invite;
}
