import { foldForSearch } from '@/model/graphemes';
import type { Contact, UserSummary } from '@/model/types/people';
import type { LocalConversationRecord } from '@/storage/types';

/** Returns the people who can be added: members of the space in their order, then the user's contacts. */
export function findMemberCandidates(
  spaceMembers: UserSummary[],
  contacts: Contact[],
  isExcluded: (userId: string) => boolean,
  query: string,
): UserSummary[] {
  const spaceMemberIds = new Set(spaceMembers.map(({ id }) => id));
  const others = contacts.filter(({ id, isBot }) => !isBot && !spaceMemberIds.has(id));
  const byId = new Map(contacts.map((contact) => [contact.id, contact]));
  const matches = createQueryMatcher(query);
  return [...spaceMembers, ...others].filter((user) => {
    const contact = byId.get(user.id);
    return (
      !isExcluded(user.id) &&
      matches([contact?.displayAlias, user.displayName, user.username], contact?.phone ?? undefined)
    );
  });
}

/** Returns the bots the user has chats with. */
export function findBotCandidates(
  chats: readonly LocalConversationRecord[],
  isExcluded: (userId: string) => boolean,
  query: string,
): UserSummary[] {
  const matches = createQueryMatcher(query);
  const bots = new Map<string, UserSummary>();
  for (const chat of chats) {
    const id = chat.participantId;
    if (chat.type !== 'direct' || !chat.participantIsBot || !id || bots.has(id) || isExcluded(id)) continue;
    bots.set(id, {
      id,
      displayName: chat.participantDisplayName ?? null,
      username: chat.participantUsername ?? null,
      email: '',
      avatar: chat.participantAvatar ?? null,
      avatarUrl: chat.participantAvatarUrl,
      isOnline: false,
      lastSeenAt: null,
      messagingReady: true,
      readinessReason: 'READY',
      isBot: true,
    });
  }
  return [...bots.values()].filter(({ displayName, username }) => matches([displayName, username]));
}

function createQueryMatcher(text: string) {
  const query = foldForSearch(text.trim()).replace(/^@/, '');
  const digits = query.replace(/\D/g, '');
  return (names: (string | null | undefined)[], phone = '') =>
    names.some((name) => foldForSearch(name).includes(query)) ||
    query === '' ||
    (digits !== '' && phone.replace(/\D/g, '').includes(digits));
}
