import { useFeedStore } from '@/store/feed-store';
import { FeedCard, type FeedCardProps } from './feed-card';

export type EntryCardProps = Pick<FeedCardProps, 'item' | 'onPickReaction' | 'wide'>;

/** The card of an entry that a list holds. */
export function EntryCard(props: EntryCardProps) {
  const conversation = useFeedStore(({ conversations }) => conversations[props.item.conversationId]);
  return (
    <FeedCard {...props} conversation={conversation} onReply={useFeedStore.getState().openReplyComposer} />
  );
}
