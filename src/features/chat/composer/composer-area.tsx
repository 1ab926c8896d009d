import { useDraftStore } from '@/store/draft-store';
import { BotStartPanel, useIsFreshBotChat } from '../bots/start-panel';
import { useChatState, useChatView } from '../contract';
import { useShownBotThreads } from '../threads/bot-threads';
import { draftPlace } from '../threads/choose-topic';
import { useTopics } from '../threads/use-topics';
import { MessageComposer } from './message-composer';

/**
 * A new composer for each message that is edited, which starts with that message's text, and for each topic
 * or thread: it starts with the draft.
 */
export function ComposerArea() {
  const view = useChatView();
  const editTarget = useChatState((state) => state.editTarget);
  const { open: topic } = useTopics();
  const botThreads = useShownBotThreads();
  const draft = useDraftStore.getState().draftsByConversation[draftPlace(view)];
  if (useIsFreshBotChat()) return <BotStartPanel />;
  return (
    <MessageComposer
      key={editTarget?.messageId ?? topic?.id ?? botThreads?.view ?? 'new'}
      initialText={editTarget?.initialText ?? draft ?? ''}
      isEditing={editTarget !== null}
    />
  );
}
