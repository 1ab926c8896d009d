import { useState } from 'react';
import { Text, View } from 'react-native';
import { useShallow } from 'zustand/react/shallow';
import type { MessageRow } from '@/model/types/timeline';
import { useBotDraftStore } from '@/store/bot-draft-store';
import { useEndlessSteps } from '@/ui/endless-motion';
import { makeStyles } from '@/ui/theme/make-styles';
import type { ContentProps, ContentView } from '../bubble/content-view';
import { useChatView } from '../contract';

const BLINK_MS = 450;
const LINE_HEIGHT = 21;
/** The time will stand there once the message is finished. */
const TIME_HEIGHT = 14;

/** Somebody else's message that is not there yet: a bot is at it. */
export const isBeingWritten = (row: MessageRow) => !row.isOwn && row.sendStatus === 'writing';

/** The replies that bots are writing, newest first. Each stays until its finished message is among the rows. */
export function useDraftRows(rows: readonly MessageRow[], isDetached: boolean): MessageRow[] {
  const { chatId } = useChatView();
  return useBotDraftStore(
    useShallow(({ draftsByConversation }) => {
      const drafts = (!isDetached && draftsByConversation[chatId]) || [];
      const isShown = (messageId: string) => rows.some((row) => row.messageId === messageId);
      return drafts.flatMap(({ row, messageId }) => (messageId && isShown(messageId) ? [] : row)).reverse();
    }),
  );
}

export const draftView: ContentView = {
  Body: BotDraftText,
  height: () => LINE_HEIGHT,
  shape: () => ({ isUnderTime: true }),
};

/** It grows many times a second, and nothing else is drawn for it. */
function BotDraftText({ row }: ContentProps) {
  const styles = useStyles();
  const { chatId } = useChatView();
  const text = useBotDraftStore(
    ({ draftsByConversation }) =>
      draftsByConversation[chatId]?.find((draft) => draft.row.key === row.key)?.text,
  );
  return (
    <View style={styles.place}>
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
  useEndlessSteps(BLINK_MS, () => setVisible(!isVisible));
  return <Text style={[styles.caret, !isVisible && styles.hidden]}> ▍</Text>;
}

const useStyles = makeStyles((colors) => ({
  place: { paddingBottom: TIME_HEIGHT },
  text: { color: colors.bubbleOtherText, fontSize: 16, lineHeight: LINE_HEIGHT },
  caret: { color: colors.accent },
  hidden: { color: 'transparent' },
}));
