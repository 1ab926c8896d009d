import { FlatList, Text, View } from 'react-native';
import { useToday } from '@/core/clock';
import { getAvatarColor, getDisplayName } from '@/model/people';
import { formatClockTime, formatConversationListTime } from '@/model/times';
import { useAuthStore } from '@/store/auth-store';
import { Avatar } from '@/ui/avatar';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useChatState } from '../chat-view';
import type { Reader } from './readers';

/** Displayed beside the menu items: who has read the message, and how they reacted. */
export function ReadersPanel({ readers, width }: { readers: Reader[]; width: number }) {
  const styles = useStyles();
  return (
    <FlatList
      style={[styles.panel, { width }]}
      contentContainerStyle={styles.content}
      data={readers}
      keyExtractor={({ userId }) => userId}
      renderItem={({ item }) => <ReaderLine reader={item} />}
    />
  );
}

function ReaderLine({ reader: { userId, readAt, reaction, isMentioned } }: { reader: Reader }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const ownUser = useAuthStore(({ user }) => (user?.id === userId ? user : null));
  const shownName = useChatState(({ people }) => people.names[userId]);
  const uri = useChatState(({ people }) => people.avatars[userId]);
  const name = shownName ?? (ownUser ? getDisplayName(ownUser) : 'Участник');
  return (
    <View style={styles.line}>
      <Avatar size={26} name={name} color={getAvatarColor(userId)} uri={uri} />
      <Text style={styles.name} numberOfLines={1}>
        {ownUser ? 'Вы' : name}
      </Text>
      <View style={styles.sign}>
        {reaction ? (
          <Text style={styles.reaction}>{reaction}</Text>
        ) : (
          <MaterialCommunityIcons
            name={isMentioned ? 'at' : 'eye-outline'}
            size={14}
            color={colors.textSecondary}
          />
        )}
        {readAt ? <ReadAt time={readAt} /> : null}
      </View>
    </View>
  );
}

/** The time, below its date unless that is today. */
function ReadAt({ time }: { time: string }) {
  const styles = useStyles();
  // For today, both are the same text.
  const lines = new Set([formatConversationListTime(time, useToday()), formatClockTime(time)]);
  return <Text style={styles.time}>{[...lines].join('\n')}</Text>;
}

const useStyles = makeStyles((colors) => ({
  panel: { flexGrow: 0, borderLeftWidth: 1, borderLeftColor: colors.divider },
  content: { paddingVertical: 4 },
  line: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: 40,
    paddingLeft: 10,
    paddingRight: 12,
  },
  name: { flex: 1, color: colors.text, fontSize: 13, fontWeight: '600' },
  sign: { minWidth: 32, alignItems: 'center' },
  reaction: { fontSize: 14, lineHeight: 18 },
  time: { color: colors.textSecondary, fontSize: 10, textAlign: 'center' },
}));
