import { create } from 'zustand';
import { setOwnUserId } from '@/core/current-account';
import type { SessionUser } from '@/model/types/session';

export type SessionStatus = 'bootstrapping' | 'authenticated' | 'unauthenticated';

export interface SessionState {
  user: SessionUser | null;
  /** "bootstrapping" until the stored session has been checked. */
  status: SessionStatus;
}

/** The signed-in user. `index.ts` adds the actions on the session. */
export const sessionState = create<SessionState>()(() => ({ user: null, status: 'bootstrapping' }));

sessionState.subscribe(({ user }) => setOwnUserId(user?.id ?? null));

export function publishSession(user: SessionUser | null) {
  sessionState.setState({ user, status: user ? 'authenticated' : 'unauthenticated' });
}
