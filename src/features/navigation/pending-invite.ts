import { readNote, writeNote } from '@/core/page-session';
import { parseJson } from '@/core/parse-json';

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
  writeNote(NOTE, JSON.stringify(invite));
}

export function consumePendingInvite(): PendingInvite | null {
  const invite = pending ?? (parseJson(readNote(NOTE)) as PendingInvite | null);
  pending = null;
  writeNote(NOTE, null);
  return invite;
}
