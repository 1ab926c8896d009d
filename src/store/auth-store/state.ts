import { create } from 'zustand';
import { setOwnUserId } from '@/core/this-account';
import type { SessionUser } from '@/model/types/session';

export type SessionStatus = 'bootstrapping' | 'authenticated' | 'unauthenticated';

export interface SessionState {
  user: SessionUser | null;
  /** "bootstrapping" until the start-up has decided. */
  status: SessionStatus;
}

/** Who is signed in. `index.ts` adds what others may do with the session. */
export const sessionState = create<SessionState>()(() => ({ user: null, status: 'bootstrapping' }));

sessionState.subscribe(({ user }) => setOwnUserId(user?.id ?? null));

export function publish(user: SessionUser | null) {
  sessionState.setState({ user, status: user ? 'authenticated' : 'unauthenticated' });
}
