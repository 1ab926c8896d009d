import { use } from 'react';
import { ownUserId } from '@/core/current-account';
import { PollCard } from '@/features/cards/poll-card';
import { pollCardHeight } from '@/features/cards/poll-measures';
import type { VoterInfo } from '@/features/cards/poll-option-row';
import { resolveAvatarUri, resolveContactName } from '@/model/people';
import { computePollResults } from '@/model/poll-results';
import type { MessageRow } from '@/model/types/timeline';
import { useAuthStore } from '@/store/auth-store';
import { useContactsStore } from '@/store/contacts-store';
import { useMessageStore } from '@/store/message-store';
import { lazyComponent } from '@/ui/lazy-component';
import { handlePollVote } from '../actions/poll';
import { DisabledWhileSelecting, LongPressContext } from '../bubble/bubble-button';
import type { ContentProps, MessageRenderer } from '../bubble/message-renderer';
import { useChatState, useChatView } from '../chat-view';
import { useLoadMissingNames } from '../people/use-chat-people';

const PollVotersSheet = lazyComponent(
  async () => (await import('@/features/cards/poll-voters-sheet')).PollVotersSheet,
);

export const pollRenderer: MessageRenderer = {
  Body: PollBody,
  height: ({ poll }, width) => (poll ? pollCardHeight(poll, width) : 0),
  shape: () => ({ isWide: true }),
};

function PollBody({ row, ownSide }: ContentProps) {
  const view = useChatView();
  const voterInfo = useVoterInfo();
  const onLongPress = use(LongPressContext);
  const { poll, reactions } = row;
  if (!poll) return null;
  const close = () => view.store.setState({ sheet: null });
  return (
    <DisabledWhileSelecting>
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
    </DisabledWhileSelecting>
  );
}

/** Also shows votes that arrive while it is open. */
function Voters({ row: initialRow, onClose }: { row: MessageRow; onClose(): void }) {
  const { chatId } = useChatView();
  const row = useMessageStore(
    ({ byConversation }) =>
      byConversation[chatId]?.rows.find(({ messageId }) => messageId === initialRow.messageId) ?? initialRow,
  );
  const voterInfo = useVoterInfo();
  useLoadMissingNames(row.reactions.map(({ userId }) => userId));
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
