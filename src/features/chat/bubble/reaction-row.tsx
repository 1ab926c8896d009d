import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useReactionEffectRun } from '@/features/emoji/reactions/effects';
import { ReactionPillEmoji } from '@/features/emoji/reactions/pill-emoji';
import type { MessageRow } from '@/model/types/timeline';
import { useAuthStore } from '@/store/auth-store';
import { hitArea } from '@/ui/hit-area';
import { makeStyles } from '@/ui/theme/make-styles';
import { toggleReaction } from '../actions/react';
import { useChatView } from '../chat-view';
import { groupReactions, type ReactionGroup, wholeMessageReactions } from '../rows/reactions';
import { BubbleButton } from './bubble-button';

/** The reactions to a message, followed by its time. */
export function ReactionRow({ row, children }: { row: MessageRow; children: ReactNode }) {
  const styles = useStyles();
  const ownId = useAuthStore((state) => state.user?.id ?? null);
  return (
    <View style={styles.row}>
      {groupReactions(wholeMessageReactions(row), ownId).map((group) => (
        <Reaction key={group.emoji} row={row} group={group} />
      ))}
      <View style={styles.end}>{children}</View>
    </View>
  );
}

function Reaction({ row, group: { emoji, count, isOwn } }: { row: MessageRow; group: ReactionGroup }) {
  const styles = useStyles();
  const view = useChatView();
  const messageId = row.messageId ?? '';
  const isNew = useReactionEffectRun(messageId, emoji) > 0;
  return (
    <BubbleButton
      {...hitArea(4)}
      accessibilityState={{ selected: isOwn }}
      aria-pressed={isOwn}
      accessibilityLabel={`Реакция ${emoji}, ${count}`}
      style={[styles.pill, isOwn && styles.ownPill, isNew && styles.newPill]}
      onPress={() => void toggleReaction(view, row, emoji)}
    >
      <ReactionPillEmoji messageId={messageId} emoji={emoji} textStyle={styles.emoji} />
      {count > 1 ? <Text style={[styles.count, isOwn && styles.ownCount]}>{count}</Text> : null}
    </BubbleButton>
  );
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 5, marginTop: 6 },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    paddingHorizontal: 8,
    paddingVertical: 4,
    borderRadius: 13,
    backgroundColor: colors.fillSubtle,
  },
  ownPill: { backgroundColor: colors.accent },
  newPill: { zIndex: 1 }, // its animation runs above the others
  emoji: { fontSize: 16, lineHeight: 20 },
  count: { color: colors.text, fontSize: 12, fontWeight: '600' },
  ownCount: { color: colors.onAccent },
  end: { flexGrow: 1, alignItems: 'flex-end', paddingLeft: 4 },
}));
