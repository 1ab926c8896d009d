import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import type { Poll } from '@/model/contents/poll';
import { type PollResults, pollPercents } from '@/model/poll-results';
import { hitArea } from '@/ui/hit-area';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { BUTTON_HEIGHT, DESCRIPTION_GAP, GAP, QUESTION_LINE, SMALL_LINE } from './poll-measures';
import { PollOptionRow, type VoterInfo } from './poll-option-row';
import { pollKindText, votesText } from './poll-texts';
import { usePollColors } from './use-poll-colors';

interface PollCardProps {
  poll: Poll;
  /** Results as visible to the signed-in user. */
  results: PollResults;
  /** Uses the colours of the user's own messages. */
  own: boolean;
  onVote(options: number[]): void;
  onOpenVoters(): void;
  disabled: boolean;
  /** Without it, no voters are shown. */
  voterInfo?: VoterInfo;
  /** Long press on an answer; does not vote. */
  onLongPress?(): void;
  centerFooter?: boolean;
}

/** Poll that accepts the user's vote, then shows the results. */
export function PollCard(props: PollCardProps) {
  const { poll, results, own, onVote, disabled, voterInfo } = props;
  const styles = useStyles();
  const { text, secondary } = usePollColors(own);
  const { mine, closed, votes, totalVotes } = results;
  const [selectedOptions, setSelectedOptions] = useSelectedOptions(results);
  const [hasVotedHere, setVotedHere] = useState(false);
  /** Only some of several chosen answers were recorded; the rest can be sent again. */
  const isPartlyRecorded = hasVotedHere && selectedOptions.some((option) => !mine.includes(option));
  const hasResults = closed || (mine.length > 0 && !isPartlyRecorded);
  const counts = votes.map((voters) => voters.length);
  const percents = pollPercents(counts);
  const maxVotes = Math.max(1, ...counts);

  const choose = (option: number) => {
    if (!poll.multiple) return onVote([option]);
    setSelectedOptions(
      selectedOptions.includes(option)
        ? selectedOptions.filter((other) => other !== option)
        : [...selectedOptions, option],
    );
  };
  const sendSelected = () => {
    setVotedHere(true);
    onVote(selectedOptions);
  };
  return (
    <View>
      {poll.description ? (
        <Text style={[styles.description, { color: text }]}>{poll.description}</Text>
      ) : null}
      <Text style={[styles.question, { color: text }]}>{poll.question}</Text>
      <View style={styles.kind}>
        <Text style={[styles.small, styles.kindText, { color: secondary }]} numberOfLines={1}>
          {pollKindText(poll, results)}
        </Text>
        {totalVotes > 0 ? (
          <Text
            style={[styles.small, styles.votes, { color: secondary }]}
          >{` · ${votesText(totalVotes)}`}</Text>
        ) : null}
      </View>
      {poll.options.map((option, index) => (
        <PollOptionRow
          // biome-ignore lint/suspicious/noArrayIndexKey: votes refer to an option by its index
          key={index}
          poll={poll}
          option={option}
          own={own}
          voters={votes[index]!}
          percent={percents[index]!}
          share={votes[index]!.length / maxVotes}
          isChecked={(hasResults ? mine : selectedOptions).includes(index)}
          hasResults={hasResults}
          disabled={disabled}
          voterInfo={poll.showVoters ? voterInfo : undefined}
          onPress={() => choose(index)}
          onLongPress={props.onLongPress}
        />
      ))}
      {poll.multiple ? (
        <VoteButton
          own={own}
          isHidden={hasResults || disabled}
          hasSelection={selectedOptions.length > 0}
          onPress={sendSelected}
        />
      ) : null}
      <Footer {...props} />
    </View>
  );
}

/**
 * Returns the ticked options in the order they were ticked. A vote from another device, or the end of the
 * poll, clears them. The user's own vote does not: sending it may still fail.
 */
function useSelectedOptions({ mine, closed }: PollResults) {
  const [selectedOptions, setSelectedOptions] = useState<number[]>([]);
  const resultsKey = `${mine} ${closed}`;
  const [previousKey, setPreviousKey] = useState(resultsKey);
  if (previousKey !== resultsKey) {
    setPreviousKey(resultsKey);
    if (closed || mine.some((option) => !selectedOptions.includes(option))) setSelectedOptions([]);
  }
  return [selectedOptions, setSelectedOptions] as const;
}

interface VoteButtonProps {
  own: boolean;
  isHidden: boolean;
  hasSelection: boolean;
  onPress(): void;
}

/** Keeps its space while voting is not possible. */
function VoteButton({ own, isHidden, hasSelection, onPress }: VoteButtonProps) {
  const styles = useStyles();
  const { accent, track } = usePollColors(own);
  return (
    <Pressable
      style={[
        styles.button,
        { borderTopColor: track },
        !hasSelection && styles.disabled,
        isHidden && styles.hidden,
      ]}
      disabled={isHidden || !hasSelection}
      onPress={onPress}
      accessibilityRole="button"
      aria-hidden={isHidden}
    >
      <Text style={[styles.buttonText, { color: accent }]}>Проголосовать</Text>
    </Pressable>
  );
}

function Footer({ poll, results, own, disabled, onOpenVoters, centerFooter }: PollCardProps) {
  const styles = useStyles();
  const { accent, secondary } = usePollColors(own);
  const isEmpty = results.totalVoters === 0;
  return (
    <View style={[styles.footer, centerFooter && styles.centred]}>
      {isEmpty ? <Text style={[styles.small, { color: secondary }]}>Пока нет голосов</Text> : null}
      {poll.showVoters && !isEmpty ? (
        <Pressable
          {...hitArea(6)}
          style={pressFade(null)}
          disabled={disabled}
          onPress={onOpenVoters}
          accessibilityRole="button"
        >
          <Text style={[styles.small, styles.link, { color: accent }]}>Посмотреть голоса</Text>
        </Pressable>
      ) : null}
    </View>
  );
}

const useStyles = makeStyles(() => ({
  description: { marginBottom: DESCRIPTION_GAP, fontSize: 14, lineHeight: SMALL_LINE, opacity: 0.85 },
  question: { fontSize: 16, lineHeight: QUESTION_LINE, fontWeight: '700' },
  small: { fontSize: 13, lineHeight: SMALL_LINE },
  kind: { flexDirection: 'row' },
  kindText: { flexShrink: 1 },
  votes: { flexShrink: 0 },
  button: {
    height: BUTTON_HEIGHT,
    alignItems: 'center',
    justifyContent: 'center',
    borderTopWidth: StyleSheet.hairlineWidth,
  },
  disabled: { opacity: 0.45 },
  hidden: { opacity: 0 },
  buttonText: { fontSize: 15, fontWeight: '600' },
  footer: { height: SMALL_LINE, marginTop: GAP, flexDirection: 'row' },
  centred: { justifyContent: 'center' },
  link: { fontWeight: '600' },
}));
