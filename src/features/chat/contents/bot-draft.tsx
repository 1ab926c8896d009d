import { useState } from 'react';
import { Text, View } from 'react-native';
import { useShallow } from 'zustand/react/shallow';
import type { MessageRow } from '@/model/types/timeline';
import { useBotDraftStore } from '@/store/bot-draft-store';
import { useAnimationInterval } from '@/ui/looping-animation';
import { makeStyles } from '@/ui/theme/make-styles';
import type { ContentProps, MessageRenderer } from '../bubble/message-renderer';
import { useChatView } from '../chat-view';

const BLINK_MS = 450;
const LINE_HEIGHT = 21;
/** Reserved for the time, which appears once the message is finished. */
const TIME_HEIGHT = 14;

/** Returns whether a bot is still writing this message. */
export const isBeingWritten = (row: MessageRow) => !row.isOwn && row.sendStatus === 'writing';

/**
 * Returns the replies bots are writing, newest first. Each stays until the finished message is loaded. Empty
 * if the timeline does not reach the newest messages (`isDetached`).
 */
export function useBotDraftRows(rows: readonly MessageRow[], isDetached: boolean): MessageRow[] {
  const { chatId } = useChatView();
  return useBotDraftStore(
    useShallow(({ draftsByConversation }) => {
      const drafts = (!isDetached && draftsByConversation[chatId]) || [];
      const isLoaded = (messageId: string) => rows.some((row) => row.messageId === messageId);
      const unfinished = drafts.filter(({ messageId }) => !messageId || !isLoaded(messageId));
      return unfinished.map(({ row }) => row).reverse();
    }),
  );
}

export const botDraftRenderer: MessageRenderer = {
  Body: BotDraftText,
  height: () => LINE_HEIGHT,
  shape: () => ({ hasTimeOverlay: true }),
};

/** Updates many times a second, without re-rendering anything else. */
function BotDraftText({ row }: ContentProps) {
  const styles = useStyles();
  const { chatId } = useChatView();
  const text = useBotDraftStore(
    ({ draftsByConversation }) =>
      draftsByConversation[chatId]?.find((draft) => draft.row.key === row.key)?.text,
  );
  return (
    <View style={styles.container}>
      <Text style={styles.text}>
        {text}
        <Caret />
      </Text>
    </View>
  );
}

function Caret() {
  const styles = useStyles();
  const [isVisible, setVisible] = useState(true);
  useAnimationInterval(BLINK_MS, () => setVisible(!isVisible));
  return <Text style={[styles.caret, !isVisible && styles.hidden]}> ▍</Text>;
}

const useStyles = makeStyles((colors) => ({
  container: { paddingBottom: TIME_HEIGHT },
  text: { color: colors.bubbleOtherText, fontSize: 16, lineHeight: LINE_HEIGHT },
  caret: { color: colors.accent },
  hidden: { color: 'transparent' },
}));
