import { useLayoutEffect } from 'react';
import { useChatState, useChatView } from '../chat-view';
import { useShownBotThreads } from '../threads/bot-threads';
import { getDraftKey } from '../threads/choose-topic';
import { useTopics } from '../threads/use-topics';
import { BotStartPanel, useIsFreshBotChat } from './bot-start-panel';
import { restoreComposerState } from './composer-state';
import { MessageComposer } from './message-composer';

/** Mounts a new composer for each edited message, and for each topic or thread. */
export function ComposerArea() {
  const view = useChatView();
  const editedId = useChatState(({ editTarget }) => editTarget?.messageId);
  const { openTopic: topic } = useTopics();
  const botThreads = useShownBotThreads();
  useLayoutEffect(() => restoreComposerState(view, getDraftKey(view)));
  if (useIsFreshBotChat()) return <BotStartPanel />;
  return (
    <MessageComposer
      key={editedId ?? topic?.id ?? botThreads?.view ?? 'new'}
      isEditing={editedId !== undefined}
    />
  );
}
