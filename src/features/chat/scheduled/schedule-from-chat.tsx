import { StyleSheet, View } from 'react-native';
import { appendQuoteRange } from '@/model/quote-range';
import { useDraftStore } from '@/store/draft-store';
import { fetchedLater } from '@/ui/fetched-later';
import { type ChatView, type ReplyTarget, useChatState, useChatView } from '../contract';
import { draftPlace, threadOfNewMessage } from '../threads/choose-topic';

const SendLater = fetchedLater(() => import('./send-later').then((file) => file.SendLater));

interface ComposedText {
  /** As it is sent. */
  text: string;
  /** As the composer holds it. */
  written: string;
}

interface Composed extends ComposedText {
  replyTarget: ReplyTarget | null;
  threadId: string | undefined;
  /** Of its draft. */
  writtenIn: string;
}

/** The text belongs where its writer is now: the server may take long, and another topic be opened meanwhile. */
export function openSendLater(view: ChatView, text: ComposedText) {
  const { replyTarget } = view.store.getState();
  const threadId = threadOfNewMessage(view, replyTarget?.messageId) ?? undefined;
  const composed = { ...text, replyTarget, threadId, writtenIn: draftPlace(view) };
  view.store.setState({ errorLine: null, sheet: <SendLaterInChat {...composed} /> });
}

function SendLaterInChat({ text, written, replyTarget, threadId, writtenIn }: Composed) {
  const view = useChatView();
  const composerHeight = useChatState((state) => state.composerHeight);
  return (
    <View style={styles.layer}>
      <SendLater
        chat={view.context()}
        text={appendQuoteRange(text, replyTarget?.quote)}
        place={{ replyToMessageId: replyTarget?.messageId, threadId }}
        composerHeight={composerHeight}
        onScheduled={() => {
          takeFromComposer(view, written, writtenIn);
          view.store.setState((now) => (now.replyTarget === replyTarget ? { replyTarget: null } : now));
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

/** What was written while the server took the text stays. Another topic may be open by then. */
function takeFromComposer(view: ChatView, written: string, writtenIn: string) {
  const { draftsByConversation, setDraft } = useDraftStore.getState();
  // With its topic gone, the text has moved to the general thread.
  const place = writtenIn in draftsByConversation ? writtenIn : view.chatId;
  const isInComposer = view.composer && !view.store.getState().editTarget && draftPlace(view) === place;
  if (isInComposer) return view.composer?.takeText(written);
  if (draftsByConversation[place] === written) setDraft(place, '');
}

const styles = StyleSheet.create({ layer: { ...StyleSheet.absoluteFill, zIndex: 30 } });
