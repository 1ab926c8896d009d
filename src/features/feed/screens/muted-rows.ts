import { getDisplayName, resolveAvatarUri } from '@/model/people';
import type { FeedData } from '@/store/feed-store';

export interface MutedFeedSourceRow {
  id: string;
  name: string | null;
  uri: string | null;
  isBot: boolean;
  isChannel: boolean;
  /** The feed store has loaded the source. */
  isLoaded: boolean;
}

type FeedLookup = Pick<FeedData, 'conversations' | 'users' | 'titles'>;

/** Returns what to display for a source that was removed from the feed. */
export function createMutedRow(id: string, { conversations, users, titles }: FeedLookup): MutedFeedSourceRow {
  const source = conversations[id];
  const bot = source?.botUserId ? users[source.botUserId] : undefined;
  return {
    id,
    name: bot ? getDisplayName(bot) : (titles[id] ?? source?.title ?? null),
    uri: bot ? resolveAvatarUri(bot) : (source?.avatarRef ?? null),
    isBot: Boolean(source?.botUserId),
    isChannel: Boolean(source?.isChannel),
    isLoaded: source !== undefined,
  };
}
