import { resolveChannelByUsername } from '@/api/conversations-api';
import { getPublicProfileByUsername } from '@/api/users-api';
import { perAccountAndMode } from '@/core/account-store';
import { decryptGroupDescription, decryptGroupTitle } from '@/crypto/metadata';
import type { ConversationCard } from '@/model/types/chats';
import type { PublicProfile } from '@/model/types/people';
import { fallbackIfRefused, isRetriableRequestFailure } from '@/session/api-client';

/** What a username refers to: a person, a bot or a channel. */
export type LinkedProfile =
  { profile: PublicProfile } | { channel: ConversationCard; title: string; description: string | null };

/** By username in lower case. */
const getCache = perAccountAndMode(() => new Map<string, LinkedProfile>());

export const getCachedLinkedProfile = (name: string): LinkedProfile | undefined => getCache().get(name);

/**
 * Looks up a username. Requests known people again, but not known channels. Resolves with null if nobody has
 * it, and rejects if the server cannot be reached.
 */
export async function findLinkedProfile(name: string): Promise<LinkedProfile | null> {
  const cache = getCache();
  const cached = cache.get(name);
  if (cached && 'channel' in cached) return cached;
  const linkedProfile = await getPublicProfileByUsername(name).then(
    (profile) => ({ profile }),
    async (error) => {
      const found = cached ?? (await fallbackIfRefused(findChannel(name), null));
      if (!found && isRetriableRequestFailure(error)) throw error; // a person may still have the name
      return found;
    },
  );
  if (linkedProfile) cache.set(name, linkedProfile);
  return linkedProfile;
}

async function findChannel(name: string): Promise<LinkedProfile> {
  const channel = await resolveChannelByUsername(name);
  const { id, titleCiphertext, descriptionCiphertext } = channel;
  const [title, description] = await Promise.all([
    titleCiphertext ? decryptGroupTitle(id, titleCiphertext) : null,
    descriptionCiphertext ? decryptGroupDescription(id, descriptionCiphertext) : null,
  ]);
  return { channel, title: title || name, description };
}
