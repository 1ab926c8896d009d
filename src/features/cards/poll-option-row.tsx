import Feather from '@expo/vector-icons/Feather';
import { Pressable, Text, View } from 'react-native';
import { AttachmentImage } from '@/features/media/image';
import type { Poll, PollOption } from '@/model/contents/poll';
import { getAvatarColor } from '@/model/people';
import { Avatar } from '@/ui/avatar';
import { makeStyles } from '@/ui/theme/make-styles';
import { PollBarFill, PollPercent, PollVoterAvatar } from './poll-animations';
import {
  AVATAR_SIZE,
  AVATAR_STEP,
  BAR_GAP,
  BAR_HEIGHT,
  CHECKBOX_RISE,
  CHECKBOX_SIZE,
  GAP,
  hasOptionImage,
  MAX_VOTER_AVATARS,
  OPTION_IMAGE_SIZE,
  OPTION_LINE,
  OPTION_LINES,
  OPTION_PADDING,
  OPTION_TEXT_OFFSET,
  PERCENT_WIDTH,
  resultsWidth,
  SMALL_LINE,
} from './poll-measures';
import { votesText } from './poll-texts';
import { usePollColors } from './use-poll-colors';

export type VoterInfo = (userId: string) => { name: string; uri: string | null };

interface PollOptionRowProps {
  poll: Poll;
  option: PollOption;
  own: boolean;
  voters: string[];
  percent: number;
  /** Fraction of the leading option's votes. */
  share: number;
  isChecked: boolean;
  hasResults: boolean;
  disabled: boolean;
  voterInfo?: VoterInfo;
  onPress(): void;
  onLongPress?(): void;
}

export function PollOptionRow(props: PollOptionRowProps) {
  const { poll, option, own, voters, percent, share, isChecked, hasResults, disabled, voterInfo } = props;
  const styles = useStyles();
  const { text, secondary, accent, track } = usePollColors(own);
  const label = hasResults ? `${option.text}, ${percent}%, ${votesText(voters.length)}` : option.text;
  return (
    <View style={styles.row}>
      <Pressable
        style={styles.answer}
        disabled={disabled || hasResults}
        onPress={props.onPress}
        onLongPress={props.onLongPress}
        // A disabled button would swallow the tap; with these roles it reaches the message behind it.
        accessibilityRole={poll.multiple ? 'checkbox' : 'radio'}
        accessibilityState={{ checked: isChecked, disabled: disabled || hasResults }}
        aria-checked={isChecked}
        accessibilityLabel={label}
      >
        <View style={styles.percentColumn}>
          <PollPercent
            key={String(hasResults)} // restarts the count from 0 when results appear
            value={hasResults ? percent : 0}
            style={[styles.percent, { color: text, opacity: hasResults ? 1 : 0 }]}
          />
          <Checkbox own={own} isRound={!poll.multiple} isChecked={isChecked} isRaised={!hasResults} />
        </View>
        <View style={styles.middle}>
          <View style={styles.line}>
            <Text style={[styles.text, { color: text }]} numberOfLines={OPTION_LINES}>
              {option.text}
            </Text>
            <View style={[styles.results, { width: resultsWidth(poll.showVoters) }]}>
              {hasResults && voters.length > 0 ? (
                <>
                  {voterInfo ? <VoterAvatars voters={voters} voterInfo={voterInfo} /> : null}
                  <PollPercent value={voters.length} suffix="" style={[styles.count, { color: secondary }]} />
                </>
              ) : null}
            </View>
          </View>
          <View style={[styles.bar, hasResults && { backgroundColor: track }]}>
            <PollBarFill share={hasResults ? share : 0} style={[styles.fill, { backgroundColor: accent }]} />
          </View>
        </View>
      </Pressable>
      {poll.options.some(hasOptionImage) ? <OptionImage {...props} /> : null}
    </View>
  );
}

interface CheckboxProps {
  own: boolean;
  isRound: boolean;
  isChecked: boolean;
  isRaised: boolean;
}

function Checkbox({ own, isRound, isChecked, isRaised }: CheckboxProps) {
  const styles = useStyles();
  const { secondary, accent, onAccent } = usePollColors(own);
  return (
    <View
      style={[
        styles.checkbox,
        { borderRadius: isRound ? CHECKBOX_SIZE / 2 : 5, borderColor: isChecked ? accent : secondary },
        isChecked && { backgroundColor: accent },
        isRaised && styles.raised,
      ]}
    >
      {isChecked ? <Feather name="check" size={13} color={onAccent} /> : null}
    </View>
  );
}

/** Avatars of the latest voters. */
function VoterAvatars({ voters, voterInfo }: { voters: string[]; voterInfo: VoterInfo }) {
  const styles = useStyles();
  return voters.slice(-MAX_VOTER_AVATARS).map((userId, position) => (
    <PollVoterAvatar key={userId} position={position} style={position > 0 && styles.overlapping}>
      <Avatar size={AVATAR_SIZE} color={getAvatarColor(userId)} {...voterInfo(userId)} />
    </PollVoterAvatar>
  ));
}

/** Empty for an option without an image, so that all options have the same width. */
function OptionImage({ option: { text, image }, disabled, onLongPress }: PollOptionRowProps) {
  const styles = useStyles();
  return (
    <View style={styles.image}>
      {image ? (
        <AttachmentImage
          attachment={image}
          size={OPTION_IMAGE_SIZE}
          radius={8}
          selectionMode={disabled}
          onLongPress={onLongPress}
          gallery={() => ({
            attachments: [image],
            actionsByAttachment: [{ canDelete: false, caption: text }],
          })}
        />
      ) : null}
    </View>
  );
}

const useStyles = makeStyles(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: GAP, paddingVertical: OPTION_PADDING },
  answer: { flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: GAP },
  percentColumn: { width: PERCENT_WIDTH, alignItems: 'center' },
  percent: { fontSize: 12, lineHeight: SMALL_LINE, fontWeight: '600', fontVariant: ['tabular-nums'] },
  checkbox: {
    width: CHECKBOX_SIZE,
    height: CHECKBOX_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1.5,
  },
  raised: { top: -CHECKBOX_RISE },
  middle: { flex: 1, minWidth: 0, gap: BAR_GAP, paddingTop: OPTION_TEXT_OFFSET },
  line: { flexDirection: 'row', alignItems: 'flex-start' },
  text: { flex: 1, fontSize: 15, lineHeight: OPTION_LINE },
  results: { height: OPTION_LINE, flexDirection: 'row', alignItems: 'center', justifyContent: 'flex-end' },
  overlapping: { marginLeft: AVATAR_STEP - AVATAR_SIZE },
  count: { marginLeft: 4, fontSize: 12, fontVariant: ['tabular-nums'] },
  bar: { height: BAR_HEIGHT, borderRadius: BAR_HEIGHT / 2, overflow: 'hidden' },
  fill: { height: BAR_HEIGHT, borderRadius: BAR_HEIGHT / 2 },
  image: { width: OPTION_IMAGE_SIZE, height: OPTION_IMAGE_SIZE },
}));
