import { useEffect, useState } from 'react';
import { searchUsers } from '@/api/users-api';
import { normalizeSearchQuery } from '@/model/search-query';
import type { UserSummary } from '@/model/types/people';
import { useAppLockStore } from '@/store/app-lock-store';

const PAUSE_MS = 300;
const MIN_LENGTH = 3;
const NOBODY: UserSummary[] = [];

interface UserSearchOptions {
  spaceId?: string;
  /** Finds only people who can be added to a space or group. */
  forInvite?: boolean;
}

export interface UserSearchState {
  status: 'idle' | 'loading' | 'success' | 'error';
  /** While the next answer is on its way these are still the ones before it. */
  results: UserSummary[];
}

interface Answer {
  text: string;
  status: 'success' | 'error';
  users: UserSummary[];
}

/** Asks the directory for people once the typing pauses. */
export function useDebouncedUserSearch(
  query: string,
  { spaceId, forInvite }: UserSearchOptions = {},
): UserSearchState {
  const text = normalizeSearchQuery(query);
  const isOffline = useAppLockStore((state) => state.decoyMode);
  const [answer, setAnswer] = useState<Answer | null>(null);

  useEffect(() => {
    if (text.length < MIN_LENGTH || isOffline) {
      setAnswer(null); // the next text starts without the people found before
      return;
    }
    let isCurrent = true;
    const ask = async () => {
      const users = await searchUsers(text, { spaceId, forInvite }).catch(() => null);
      if (isCurrent) setAnswer({ text, status: users ? 'success' : 'error', users: users ?? NOBODY });
    };
    const timer = setTimeout(ask, PAUSE_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [text, spaceId, forInvite, isOffline]);

  if (text === '') return { status: 'idle', results: NOBODY };
  if (text.length < MIN_LENGTH) return { status: 'success', results: NOBODY };
  if (isOffline) return { status: 'error', results: NOBODY };
  return { status: answer?.text === text ? answer.status : 'loading', results: answer?.users ?? NOBODY };
}
