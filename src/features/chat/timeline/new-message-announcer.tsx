import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { attachmentPreviewText } from '@/model/contents/attachments';
import type { MessageRow } from '@/model/types/timeline';
import { makeStyles } from '@/ui/theme/make-styles';
import { useChatState } from '../chat-view';
import { getAuthorLabel } from '../rows/reply-quote';
import { quotedTextOf } from '../rows/row-text';
import { stableKey } from '../rows/stable-key';

const NONE: string[] = [];
/** By then, every screen reader has picked up the text. */
const ANNOUNCEMENT_MS = 7000;

/**
 * Keeps the keys of new messages only briefly: users must not find, copy or hear their text a second time.
 */
export function useRecentMessageKeys() {
  const [keys, setKeys] = useState(NONE);
  useEffect(() => {
    if (keys === NONE) return;
    const timer = setTimeout(() => setKeys(NONE), ANNOUNCEMENT_MS);
    return () => clearTimeout(timer);
  }, [keys]);
  return [keys, setKeys] as const;
}

const getText = (row: MessageRow) =>
  attachmentPreviewText(row.renderText, row.attachments) || quotedTextOf(row);

/** Announces new messages to screen readers. The list itself also renders old ones while scrolling. */
export function NewMessageAnnouncer({ rows }: { rows: MessageRow[] }) {
  const styles = useStyles();
  const text = useChatState(({ detail, people }) =>
    rows
      .map((row) => `${getAuthorLabel(row, detail, people)}: ${getText(row)}`)
      .reverse()
      .join('\n'),
  );
  return (
    <View style={styles.visuallyHidden} accessibilityLiveRegion="polite">
      {rows[0] ? (
        <Text key={stableKey(rows[0])} style={styles.text}>
          {text}
        </Text>
      ) : null}
    </View>
  );
}

const useStyles = makeStyles(() => ({
  visuallyHidden: { position: 'absolute', width: 1, height: 1, overflow: 'hidden' },
  // At the width of its container, each letter would be a line: 200 messages took a second.
  text: { width: 600 },
}));
