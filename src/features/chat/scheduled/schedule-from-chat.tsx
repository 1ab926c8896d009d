import { StyleSheet, View } from 'react-native';
import { appendQuoteRange } from '@/model/quote-range';
import { useDraftStore } from '@/store/draft-store';
import { lazyComponent } from '@/ui/lazy-component';
import { type ChatView, type ReplyTarget, useChatState, useChatView } from '../chat-view';
import { getDraftKey, getThreadForNewMessage } from '../threads/choose-topic';

const SendLater = lazyComponent(() => import('./send-later').then((file) => file.SendLater));

interface ComposedText {
  /** As it is sent. */
  text: string;
  /** As the composer holds it. */
  markup: string;
}

interface SendLaterInChatProps extends ComposedText {
  replyTarget: ReplyTarget | null;
  threadId: string | undefined;
  draftKey: string;
}

/** Captures the current topic for the text: the user may open another one before the server responds. */
export function openSendLater(view: ChatView, text: ComposedText) {
  const { replyTarget } = view.store.getState();
  const threadId = getThreadForNewMessage(view, replyTarget?.messageId) ?? undefined;
  const composed = { ...text, replyTarget, threadId, draftKey: getDraftKey(view) };
  view.store.setState({ errorLine: null, sheet: <SendLaterInChat {...composed} /> });
}

function SendLaterInChat({ text, markup, replyTarget, threadId, draftKey }: SendLaterInChatProps) {
  const view = useChatView();
  const composerHeight = useChatState((state) => state.composerHeight);
  return (
    <View style={styles.layer}>
      <SendLater
        chat={view.context()}
        text={appendQuoteRange(text, replyTarget?.quote)}
        target={{ replyToMessageId: replyTarget?.messageId, threadId }}
        composerHeight={composerHeight}
        onScheduled={() => {
          removeFromComposer(view, markup, draftKey);
          view.store.setState((state) => (state.replyTarget === replyTarget ? { replyTarget: null } : state));
        }}
        onFailed={(errorLine) => view.store.setState({ errorLine })}
        onClose={() => {
          view.store.setState({ sheet: null });
          view.composer?.focus();
        }}
      />
    </View>
  );
}

/** Removes the scheduled text, but not what was typed since. Another topic may be open by now. */
function removeFromComposer(view: ChatView, markup: string, draftKey: string) {
  const { draftsByConversation, setDraft } = useDraftStore.getState();
  // If its topic was deleted, the text has moved to the general thread.
  const currentKey = draftKey in draftsByConversation ? draftKey : view.chatId;
  const isInComposer = view.composer && !view.store.getState().editTarget && getDraftKey(view) === currentKey;
  if (isInComposer) return view.composer?.removeText(markup);
  if (draftsByConversation[currentKey] === markup) setDraft(currentKey, '');
}

const styles = StyleSheet.create({ layer: { ...StyleSheet.absoluteFill, zIndex: 30 } });
