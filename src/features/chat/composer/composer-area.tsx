import { useLayoutEffect } from 'react';
import { useChatState, useChatView } from '../chat-view';
import { useShownBotThreads } from '../threads/bot-threads';
import { getDraftKey } from '../threads/choose-topic';
import { useTopics } from '../threads/use-topics';
import { BotStartPanel, useIsFreshBotChat } from './bot-start-panel';
import { restoreComposerState } from './composer-state';
import { MessageComposer } from './message-composer';

/**
 * Restores the unsent reply, edit and files of each topic or bot thread that is opened. Returns the id of the
 * open one.
 */
export function useComposerState() {
  const view = useChatView();
  const { openTopic } = useTopics();
  const botThreads = useShownBotThreads();
  useLayoutEffect(() => restoreComposerState(view, getDraftKey(view)));
  return openTopic?.id ?? botThreads?.view;
}

/** Mounts a new composer for each edited message, and for each topic or thread. */
export function ComposerArea() {
  const editedId = useChatState(({ editTarget }) => editTarget?.messageId);
  const threadId = useComposerState();
  if (useIsFreshBotChat()) return <BotStartPanel />;
  return <MessageComposer key={editedId ?? threadId ?? 'new'} isEditing={editedId !== undefined} />;
}
