import { memo } from 'react';
import { ScrollView, Text, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { ownUserId } from '@/core/current-account';
import type { Poll } from '@/model/contents/poll';
import { getAvatarColor } from '@/model/people';
import { type PollResults, pollPercents } from '@/model/poll-results';
import { Avatar } from '@/ui/avatar';
import { Sheet } from '@/ui/sheet';
import { makeStyles } from '@/ui/theme/make-styles';
import type { VoterInfo } from './poll-option-row';
import { votesText } from './poll-texts';

interface PollVotersSheetProps {
  poll: Poll;
  results: PollResults;
  voterInfo: VoterInfo;
  /** Called after the closing animation. */
  onClose(): void;
}

/** Lists who chose what. Render it only while it is open. */
export function PollVotersSheet({ poll, results: { votes }, voterInfo, onClose }: PollVotersSheetProps) {
  const styles = useStyles();
  const { height } = useWindowDimensions();
  const { bottom } = useSafeAreaInsets();
  const percents = pollPercents(votes.map((voters) => voters.length));
  return (
    <Sheet
      label={poll.question}
      style={[styles.sheet, { maxHeight: height * 0.75, paddingBottom: bottom + 12 }]}
      onClosed={onClose}
    >
      <Text style={styles.title} numberOfLines={2} accessibilityRole="header">
        {poll.question}
      </Text>
      <ScrollView style={styles.list}>
        {poll.options.map(({ text }, option) => {
          const voters = votes[option]!;
          if (voters.length === 0) return null;
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: votes refer to an option by its index
            <View key={option} style={styles.group}>
              <Text style={styles.option}>
                {text} — {percents[option]}%
                <Text style={styles.count}>{`   ${votesText(voters.length)}`}</Text>
              </Text>
              {voters.map((userId) => (
                <Voter key={userId} userId={userId} {...voterInfo(userId)} />
              ))}
            </View>
          );
        })}
      </ScrollView>
    </Sheet>
  );
}

/** Memoised: a thousand names may load one after another, and each re-renders only its own row. */
const Voter = memo(function Voter({ userId, name, uri }: { userId: string } & ReturnType<VoterInfo>) {
  const styles = useStyles();
  return (
    <View style={styles.voter}>
      <Avatar size={36} name={name} color={getAvatarColor(userId)} uri={uri} />
      <Text style={styles.name} numberOfLines={1}>
        {userId === ownUserId() ? 'Вы' : name}
      </Text>
    </View>
  );
});

const useStyles = makeStyles((colors) => ({
  sheet: { maxWidth: 560 },
  title: {
    paddingHorizontal: 20,
    paddingTop: 12,
    color: colors.text,
    fontSize: 17,
    lineHeight: 22,
    fontWeight: '700',
  },
  list: { flexShrink: 1, paddingHorizontal: 20 },
  group: { paddingTop: 14 },
  option: { marginBottom: 4, color: colors.text, fontSize: 14, lineHeight: 20, fontWeight: '600' },
  count: { color: colors.textSecondary, fontWeight: '400' },
  voter: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingVertical: 6 },
  name: { flex: 1, color: colors.text, fontSize: 16 },
}));
