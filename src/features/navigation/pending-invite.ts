import { readNote, writeNote } from '@/core/notes';

/** An invite that was opened while nobody was signed in; it waits for the next sign-in. */
export interface PendingInvite {
  kind: 'group' | 'space';
  token: string;
}

const NOTE = 'invite';

let pending: PendingInvite | null = null;

/** Also over a reload: a phone may drop the page while a newcomer reads his mail. */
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
