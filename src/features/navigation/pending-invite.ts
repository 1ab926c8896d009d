/** An invite that was opened while nobody was signed in; it waits for the next sign-in. */
export interface PendingInvite {
  kind: 'group' | 'space';
  token: string;
}

let pending: PendingInvite | null = null;

export function stashPendingInvite(invite: PendingInvite) {
  pending = invite;
}

export function consumePendingInvite(): PendingInvite | null {
  const invite = pending;
  pending = null;
  return invite;
}
