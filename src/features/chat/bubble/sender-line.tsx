import { Text, View } from 'react-native';
import { MemberTagChip } from '@/features/communities/members/member-tag-chip';
import type { ConversationDetail } from '@/model/types/chats';
import { hitArea } from '@/ui/hit-area';
import { makeStyles } from '@/ui/theme/make-styles';
import { openSenderChat } from '../actions/open-sender';
import { useChatState, useChatView } from '../chat-view';
import { BubbleButton } from './bubble-button';

/** Returns whether messages from others show the sender's name. */
export const hasSenderLines = (detail: ConversationDetail | null) =>
  detail?.type === 'group' && !detail.isChannel && !detail.isSaved;

interface SenderLineProps {
  senderId: string;
  /** On a dark pill, over the images at the top of the message. */
  floating?: boolean;
}

/** Any other colour on the pill would be unreadable over a bright image. */
const PILL_TEXT_COLOR = '#FFFFFF';

/** The sender's name in a group, with a chip for their role. */
export function SenderLine({ senderId, floating = false }: SenderLineProps) {
  const styles = useStyles();
  const view = useChatView();
  const name = useChatState(({ people }) => people.names[senderId]);
  const tag = useChatState(({ people }) => people.tags[senderId]);
  const isLoadingMembers = useChatState(({ detail }) => !detail?.members?.length);
  if (!name) return isLoadingMembers && !floating ? <NamePlaceholder /> : null;
  return (
    <BubbleButton
      {...hitArea(4)}
      accessibilityRole="link"
      style={[styles.line, floating && styles.floating]}
      onPress={() => void openSenderChat(view, senderId)}
    >
      <Text style={[styles.name, floating && { color: PILL_TEXT_COLOR }]} numberOfLines={1}>
        {name}
      </Text>
      {tag ? <MemberTagChip tag={tag} color={floating ? PILL_TEXT_COLOR : undefined} /> : null}
    </BubbleButton>
  );
}

/** Reserves the height of the name, so that the message does not move when the name loads. */
function NamePlaceholder() {
  const styles = useStyles();
  return (
    <View style={styles.line} aria-hidden>
      <Text style={styles.name}>{'\u00A0'}</Text>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  line: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 10,
    marginBottom: 4,
  },
  floating: {
    position: 'absolute',
    zIndex: 3,
    top: 6,
    left: 6,
    maxWidth: '85%',
    marginBottom: 0,
    paddingHorizontal: 8,
    paddingVertical: 3,
    borderRadius: 10,
    backgroundColor: 'rgba(0, 0, 0, 0.5)',
  },
  name: { flexShrink: 1, color: colors.accent, fontSize: 12, fontWeight: '600' },
}));
