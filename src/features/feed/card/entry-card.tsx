import { useFeedStore } from '@/store/feed-store';
import { FeedCard, type FeedCardProps } from './feed-card';

export type EntryCardProps = Pick<FeedCardProps, 'item' | 'onPickReaction' | 'wide'>;

/** Connects `FeedCard` to the store. */
export function EntryCard(props: EntryCardProps) {
  const conversation = useFeedStore(({ conversations }) => conversations[props.item.conversationId]);
  return (
    <FeedCard {...props} conversation={conversation} onReply={useFeedStore.getState().openReplyComposer} />
  );
}
