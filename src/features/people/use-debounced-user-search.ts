import { searchUsers } from '@/api/users-api';
import { normalizeSearchQuery } from '@/model/search-query';
import type { UserSummary } from '@/model/types/people';
import type { QueryStatus } from '@/ui/query-status';
import { useQuery } from '@/ui/use-query';

const DEBOUNCE_MS = 300;
const MIN_LENGTH = 3;
const NO_USERS: UserSummary[] = [];

interface UserSearchOptions {
  spaceId?: string;
  /** Finds only people who can be added to a space or group. */
  forInvite?: boolean;
  /** 0 if the query is already debounced. */
  debounceMs?: number;
}

export interface UserSearchState {
  status: 'idle' | QueryStatus;
  /** The previous results are kept while the next ones are loading. */
  results: UserSummary[];
}

/** Searches the user directory once typing pauses. */
export function useDebouncedUserSearch(
  query: string,
  { spaceId, forInvite, debounceMs = DEBOUNCE_MS }: UserSearchOptions = {},
): UserSearchState {
  const text = normalizeSearchQuery(query);
  const { status, value } = useQuery(
    text.length < MIN_LENGTH ? null : [text, spaceId, forInvite].join('\n'),
    () => searchUsers(text, { spaceId, forInvite }),
    debounceMs,
  );
  if (text === '') return { status: 'idle', results: NO_USERS };
  // A query that is too short counts as a search without matches.
  if (text.length < MIN_LENGTH) return { status: 'success', results: NO_USERS };
  return { status, results: value ?? NO_USERS };
}
