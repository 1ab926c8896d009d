import { useEffect, useState } from 'react';
import { PollCard } from '@/features/cards/poll-card';
import type { VoterInfo } from '@/features/cards/poll-option-row';
import type { Poll } from '@/model/contents/poll';
import { getDisplayName, resolveAvatarUri } from '@/model/people';
import { computePollResults, pollVoteKey } from '@/model/poll-results';
import type { FeedItem } from '@/model/types/feed';
import { useAuthStore } from '@/store/auth-store';
import { useContactsStore } from '@/store/contacts-store';
import { useFeedStore } from '@/store/feed-store';
import { lazyComponent } from '@/ui/lazy-component';

const PollVotersSheet = lazyComponent(
  async () => (await import('@/features/cards/poll-voters-sheet')).PollVotersSheet,
);

interface CardPollProps {
  item: FeedItem;
  poll: Poll;
  ownId: string | null;
  disabled: boolean;
}

export function CardPoll({ item, poll, ownId, disabled }: CardPollProps) {
  const [areVotersOpen, setVotersOpen] = useState(false);
  const voterInfo = useVoterInfo(ownId);
  const results = computePollResults(poll, item.reactions, ownId);
  useEffect(() => {
    if (!areVotersOpen) return;
    const { contactsById } = useContactsStore.getState();
    const voters = item.reactions.map(({ userId }) => userId);
    const unknownVoters = voters.filter((id) => id !== ownId && !(id in contactsById));
    const controller = new AbortController();
    void useFeedStore.getState().loadPeople(unknownVoters, controller.signal);
    return () => controller.abort(); // a thousand voters would delay other requests
  }, [areVotersOpen, item.reactions, ownId]);
  const vote = (options: number[]) =>
    void useFeedStore.getState().setPollVote(item, options.map(pollVoteKey));
  return (
    <>
      <PollCard
        poll={poll}
        results={results}
        own={item.senderId === ownId}
        disabled={disabled}
        voterInfo={voterInfo}
        centerFooter
        onVote={vote}
        onOpenVoters={() => setVotersOpen(true)}
      />
      {areVotersOpen ? (
        <PollVotersSheet
          poll={poll}
          results={results}
          voterInfo={voterInfo}
          onClose={() => setVotersOpen(false)}
        />
      ) : null}
    </>
  );
}

function useVoterInfo(ownId: string | null): VoterInfo {
  const currentUser = useAuthStore((state) => state.user);
  const users = useFeedStore((state) => state.users);
  const contacts = useContactsStore((state) => state.contactsById);
  return (userId) => {
    if (userId === ownId)
      return { name: currentUser ? getDisplayName(currentUser) : 'Вы', uri: currentUser?.avatarUrl ?? null };
    const [user, contact] = [users[userId], contacts[userId]];
    return {
      name:
        contact?.displayAlias ||
        (user && getDisplayName(user)) ||
        (contact && getDisplayName(contact)) ||
        'Участник',
      uri:
        (user && resolveAvatarUri(user, user.avatarUrl)) ||
        (contact ? resolveAvatarUri(contact, contact.customPhotoUri) : null),
    };
  };
}
