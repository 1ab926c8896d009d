import { useEffect, useState } from 'react';
import { checkChannelUsername } from '@/api/conversations-api';
import { isValidChannelUsername } from './channel-names';

const PAUSE_MS = 400;

export type ChannelUsernameStatus = 'empty' | 'invalid' | 'checking' | 'available' | 'taken' | 'error';

interface CheckOptions {
  /** The channel that has the name, or will have it. */
  conversationId?: string;
  /** It is known to be free. */
  skip?: boolean;
}

/** Whether a channel may have this public name. The server is asked once the typing pauses. */
export function useChannelUsernameCheck(
  name: string,
  { conversationId, skip = false }: CheckOptions = {},
): ChannelUsernameStatus {
  const [answer, setAnswer] = useState<{ name: string; status: ChannelUsernameStatus } | null>(null);
  const asks = !skip && isValidChannelUsername(name);
  useEffect(() => {
    setAnswer(null);
    if (!asks) return;
    let isCurrent = true;
    const ask = async () => {
      const status = await statusOf(name, conversationId);
      if (isCurrent) setAnswer({ name, status });
    };
    const timer = setTimeout(ask, PAUSE_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [name, conversationId, asks]);

  if (skip) return 'available';
  if (name === '') return 'empty';
  if (!asks) return 'invalid';
  return answer?.name === name ? answer.status : 'checking';
}

async function statusOf(name: string, conversationId?: string): Promise<ChannelUsernameStatus> {
  try {
    const { available, reason } = await checkChannelUsername(name, conversationId);
    if (available) return 'available';
    return reason === 'invalid' ? 'invalid' : 'taken';
  } catch {
    return 'error';
  }
}
