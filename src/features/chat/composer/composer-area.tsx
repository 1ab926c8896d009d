import { useDraftStore } from '@/store/draft-store';
import { useChatState, useChatView } from '../contract';
import { MessageComposer } from './message-composer';

/** A new composer for each message that is edited: it starts with that message's text, else with the draft. */
export function ComposerArea() {
  const { chatId } = useChatView();
  const editTarget = useChatState((state) => state.editTarget);
  const draft = useDraftStore.getState().draftsByConversation[chatId];
  return (
    <MessageComposer
      key={editTarget?.messageId ?? 'new'}
      initialText={editTarget?.initialText ?? draft ?? ''}
      isEditing={editTarget !== null}
    />
  );
}
