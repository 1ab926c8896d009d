import { Feather } from '@expo/vector-icons';
import { useState } from 'react';
import { Pressable, Text, View } from 'react-native';
import { formatClockTime, getAvatarColor } from '@/messaging/people';
import type { ConversationDetail, MessageRow, ReadCursor } from '@/messaging/types';
import { useMessageStore } from '@/store/message-store';
import { Avatar } from '@/ui/avatar';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { wholeMessageReactions } from '../bubble/reactions';
import { hasRead } from '../bubble/receipt';
import { useChatState, useChatView } from '../contract';

export interface Reader {
  userId: string;
  readAt: string | null;
  reaction: string | null;
}

/** Who has read or reacted to a message of a group, the latest reader first. */
export function readersOf(
  row: MessageRow,
  detail: ConversationDetail | null,
  cursors: Readonly<Record<string, ReadCursor>>,
): Reader[] {
  const { sequence } = row;
  if (detail?.type !== 'group' || detail.isChannel || detail.isSaved || !sequence || row.systemNoticeType)
    return [];
  const reactions = new Map(wholeMessageReactions(row.reactions).map(({ userId, emoji }) => [userId, emoji]));
  return (detail.members ?? [])
    .filter(({ userId }) => userId !== row.senderId)
    .map(({ userId }) => {
      const cursor = cursors[userId];
      const readAt = hasRead(cursor, sequence) ? (cursor?.readAt ?? null) : null;
      return { userId, readAt, reaction: reactions.get(userId) ?? null };
    })
    .filter(({ readAt, reaction }) => readAt || reaction)
    .sort((a, b) => (b.readAt ?? '').localeCompare(a.readAt ?? ''));
}

const NOBODY: Record<string, ReadCursor> = {};

export function ReadByList({ row }: { row: MessageRow }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { chatId } = useChatView();
  const [open, setOpen] = useState(false);
  const detail = useChatState((state) => state.detail);
  const people = useChatState((state) => state.people);
  const cursors = useMessageStore((state) => state.readCursorsByConversation[chatId] ?? NOBODY);
  const readers = readersOf(row, detail, cursors);
  if (readers.length === 0) return null;
  return (
    <View>
      <Pressable
        accessibilityRole="menuitem"
        accessibilityState={{ expanded: open }}
        style={styles.item}
        onPress={() => setOpen(!open)}
      >
        <Feather name={open ? 'eye-off' : 'eye'} size={20} color={colors.text} />
        <Text style={styles.itemText}>Кто прочитал</Text>
      </Pressable>
      {open
        ? readers.map(({ userId, readAt, reaction }) => (
            <View key={userId} style={styles.reader}>
              <Avatar
                size={26}
                name={people.names[userId] ?? '?'}
                color={getAvatarColor(userId)}
                uri={people.avatars[userId] ?? null}
              />
              <Text style={styles.name} numberOfLines={1}>
                {people.names[userId] ?? 'Участник'}
              </Text>
              <Text style={styles.time}>{reaction ?? (readAt ? formatClockTime(readAt) : '')}</Text>
            </View>
          ))
        : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  item: { flexDirection: 'row', alignItems: 'center', gap: 14, minHeight: 48, paddingHorizontal: 20 },
  itemText: { flex: 1, color: colors.text, fontSize: 16 },
  reader: { flexDirection: 'row', alignItems: 'center', gap: 10, paddingHorizontal: 20, paddingVertical: 5 },
  name: { flex: 1, color: colors.text, fontSize: 13, fontWeight: '600' },
  time: { color: colors.textSecondary, fontSize: 12 },
}));
