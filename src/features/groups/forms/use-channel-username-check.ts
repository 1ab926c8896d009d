import { checkChannelUsername } from '@/api/conversations-api';
import { useQuery } from '@/ui/use-query';
import { isValidChannelUsername } from './channel-names';

const DEBOUNCE_MS = 400;

export type ChannelUsernameStatus = 'empty' | 'invalid' | 'checking' | 'available' | 'taken' | 'error';

interface CheckOptions {
  /** The channel that has the name or will get it. */
  conversationId?: string;
  /** The name is known to be available. */
  skip?: boolean;
}

/** Checks whether a channel can use this public name. The request is debounced. */
export function useChannelUsernameCheck(
  name: string,
  { conversationId, skip = false }: CheckOptions = {},
): ChannelUsernameStatus {
  const isValid = isValidChannelUsername(name);
  const { status, value } = useQuery(
    isValid && !skip ? [name, conversationId].join('\n') : null,
    () => fetchStatus(name, conversationId),
    DEBOUNCE_MS,
  );
  if (skip) return 'available';
  if (name === '') return 'empty';
  if (!isValid) return 'invalid';
  if (status === 'loading') return 'checking';
  return value ?? 'error';
}

async function fetchStatus(name: string, conversationId?: string): Promise<ChannelUsernameStatus> {
  const { available, reason } = await checkChannelUsername(name, conversationId);
  if (available) return 'available';
  return reason === 'invalid' ? 'invalid' : 'taken';
}
