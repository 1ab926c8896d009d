import { use } from 'react';
import { ownUserId } from '@/core/this-account';
import { PollCard } from '@/features/cards/poll-card';
import { pollCardHeight } from '@/features/cards/poll-measures';
import type { VoterInfo } from '@/features/cards/poll-option-row';
import { resolveAvatarUri, resolveContactName } from '@/model/people';
import { computePollResults } from '@/model/poll-results';
import type { MessageRow } from '@/model/types/timeline';
import { useAuthStore } from '@/store/auth-store';
import { useContactsStore } from '@/store/contacts-store';
import { useMessageStore } from '@/store/message-store';
import { fetchedLater } from '@/ui/fetched-later';
import { handlePollVote } from '../actions/poll';
import { HoldingContext, Pickable } from '../bubble/bubble-button';
import type { ContentProps, ContentView } from '../bubble/content-view';
import { useChatState, useChatView } from '../contract';
import { useNamesOf } from '../people/use-chat-people';

const PollVotersSheet = fetchedLater(
  async () => (await import('@/features/cards/poll-voters-sheet')).PollVotersSheet,
);

export const pollView: ContentView = {
  Body: PollBody,
  height: ({ poll }, width) => (poll ? pollCardHeight(poll, width) : 0),
  shape: () => ({ isWide: true }),
};

function PollBody({ row, ownSide }: ContentProps) {
  const view = useChatView();
  const voterInfo = useVoterInfo();
  const onLongPress = use(HoldingContext);
  const { poll, reactions } = row;
  if (!poll) return null;
  const close = () => view.store.setState({ sheet: null });
  return (
    <Pickable>
      <PollCard
        poll={poll}
        results={computePollResults(poll, reactions, ownUserId())}
        own={ownSide}
        disabled={row.messageId === null}
        voterInfo={voterInfo}
        onLongPress={onLongPress}
        onVote={(options) => void handlePollVote(view, row, options)}
        onOpenVoters={() => view.store.setState({ sheet: <Voters row={row} onClose={close} /> })}
      />
    </Pickable>
  );
}

/** Also shows votes that arrive while it is open. */
function Voters({ row: opened, onClose }: { row: MessageRow; onClose(): void }) {
  const { chatId } = useChatView();
  const row = useMessageStore(
    ({ byConversation }) =>
      byConversation[chatId]?.rows.find(({ messageId }) => messageId === opened.messageId) ?? opened,
  );
  const voterInfo = useVoterInfo();
  useNamesOf(row.reactions.map(({ userId }) => userId));
  if (!row.poll) return null;
  const results = computePollResults(row.poll, row.reactions, ownUserId());
  return <PollVotersSheet poll={row.poll} results={results} voterInfo={voterInfo} onClose={onClose} />;
}

function useVoterInfo(): VoterInfo {
  const names = useChatState(({ people }) => people.names);
  const avatars = useChatState(({ people }) => people.avatars);
  const user = useAuthStore((state) => state.user);
  const contacts = useContactsStore((state) => state.contactsById);
  return (userId) => {
    const contact = contacts[userId];
    const person = userId === user?.id ? user : contact;
    return {
      name: names[userId] ?? (person ? resolveContactName(person, contact?.displayAlias) : 'Участник'),
      uri: avatars[userId] ?? (person ? resolveAvatarUri(person, contact?.customPhotoUri) : null),
    };
  };
}
