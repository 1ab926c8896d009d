import { useLayoutEffect } from 'react';
import { useDraftStore } from '@/store/draft-store';
import { useGroupTopicsStore } from '@/store/group-topics-store';
import { BotStartPanel, useIsFreshBotChat } from '../bots/start-panel';
import { useChatState, useChatView } from '../contract';
import { useShownBotThreads } from '../threads/bot-threads';
import { draftPlace } from '../threads/choose-topic';
import { useTopics } from '../threads/use-topics';
import { MessageComposer } from './message-composer';
import { moveUnfinished } from './unfinished';

/**
 * A new composer for each message that is edited, which starts with that message's text, and for each topic
 * or thread: it starts with the draft.
 */
export function ComposerArea() {
  const view = useChatView();
  const editTarget = useChatState((state) => state.editTarget);
  const { open: topic } = useTopics();
  const botThreads = useShownBotThreads();
  const place = draftPlace(view);
  const draft = useDraftStore.getState().draftsByConversation[place];
  useLayoutEffect(() => {
    const topicId = view.place.slice(view.chatId.length + 1);
    const known = [
      ...(useGroupTopicsStore.getState().byChat[view.chatId] ?? []),
      ...(botThreads?.topics ?? []),
    ];
    moveUnfinished(view, place, topicId !== '' && !known.some(({ id }) => id === topicId));
  });
  if (useIsFreshBotChat()) return <BotStartPanel />;
  return (
    <MessageComposer
      key={editTarget?.messageId ?? topic?.id ?? botThreads?.view ?? 'new'}
      initialText={editTarget?.initialText ?? draft ?? ''}
      isEditing={editTarget !== null}
    />
  );
}
