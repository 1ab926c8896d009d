import { useEffect, useState } from 'react';
import { hydrateProfileCache, peekCachedProfile } from '@/api/profile-cache';
import { getPublicProfile } from '@/api/users-api';
import type { PublicProfile } from '@/model/types/people';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';

/** What the device knows of somebody without waiting. */
function knownProfileOf(userId: string): PublicProfile | null {
  const cached = peekCachedProfile(userId) ?? useContactsStore.getState().contactsById[userId];
  if (cached) return cached;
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

/** From the device at once, then from the server. */
export function useProfile(userId: string) {
  const [person, setPerson] = useState(() => knownProfileOf(userId));
  const [hasFailed, setFailed] = useState(false);
  useEffect(() => {
    let isCurrent = true;
    let isFresh = false;
    const known = knownProfileOf(userId);
    setPerson(known);
    setFailed(false);
    if (!known) {
      void hydrateProfileCache().then(() => {
        const cached = peekCachedProfile(userId);
        if (isCurrent && !isFresh && cached) setPerson(cached);
      });
    }
    getPublicProfile(userId).then(
      (fresh) => {
        isFresh = true;
        if (isCurrent) setPerson(fresh);
      },
      () => isCurrent && setFailed(true),
    );
    return () => {
      isCurrent = false;
    };
  }, [userId]);
  return { person: person?.id === userId ? person : null, hasFailed };
}
