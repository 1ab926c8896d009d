import { useEffect, useMemo, useState } from 'react';
import { hydrateProfileCache, peekCachedProfile } from '@/api/profile-cache';
import { getPublicProfile } from '@/api/users-api';
import type { PublicProfile } from '@/model/types/people';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { usePageQuery } from '@/ui/use-page-query';

/** Returns what the device knows about a user without waiting. */
function getLocalProfile(userId: string): PublicProfile | null {
  const profile = peekCachedProfile(userId) ?? useContactsStore.getState().contactsById[userId];
  if (profile) return profile;
  const chat = useConversationListStore
    .getState()
    .conversations.find(({ type, participantId }) => type === 'direct' && participantId === userId);
  if (!chat) return null;
  return {
    id: userId,
    displayName: chat.participantDisplayName,
    username: chat.participantUsername,
    email: chat.participantEmail ?? '',
    avatar: chat.participantAvatar,
    avatarUrl: chat.participantAvatarUrl,
    isOnline: chat.participantIsOnline ?? false,
    lastSeenAt: chat.participantLastSeenAt,
    isBot: chat.participantIsBot,
    messagingReady: true,
    readinessReason: 'READY',
  };
}

/** Returns the device's data immediately, then the server's. */
export function useProfile(userId: string) {
  const localProfile = useMemo(() => getLocalProfile(userId), [userId]);
  const [cachedProfile, setCachedProfile] = useState<PublicProfile | null>(null);
  const { value: fetchedProfile, loadError } = usePageQuery(
    userId,
    () => getPublicProfile(userId),
    'Не удалось загрузить профиль',
  );
  useEffect(() => {
    if (!localProfile) void hydrateProfileCache().then(() => setCachedProfile(peekCachedProfile(userId)));
  }, [userId, localProfile]);
  const person = fetchedProfile ?? localProfile ?? cachedProfile;
  return { person: person?.id === userId ? person : null, loadError };
}
