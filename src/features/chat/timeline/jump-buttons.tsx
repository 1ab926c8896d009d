import Feather from '@expo/vector-icons/Feather';
import type { ComponentProps } from 'react';
import { Pressable, Text, View } from 'react-native';
import { useStickerSuggestionsOpen } from '@/features/emoji/sticker-suggestions-open';
import { useMessageStore } from '@/store/message-store';
import { hitArea } from '@/ui/hit-area';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useChatState, useChatView } from '../chat-view';
import type { useAttention } from './use-attention';
import { countArrivedBelow, useListedUnread } from './use-read-tracking';

const BUTTON_HEIGHT = 50;
const GAP = 4;
/** Distance above the composer. */
const BOTTOM_OFFSET = 42;
/** Gap between the newest message and the composer, even without buttons. */
const END_PADDING = 12;

interface JumpButtonsProps {
  /** How much of the timeline the composer covers. */
  coveredBottom: number;
  /** The rows end before the newest message. */
  isDetached: boolean;
  attention: ReturnType<typeof useAttention>;
  onGoDown(): void;
}

/** The buttons above the composer: to the newest message, and to mentions, reactions and comments. */
export function JumpButtons({ coveredBottom, isDetached, attention, onGoDown }: JumpButtonsProps) {
  const styles = useStyles();
  const { chatId } = useChatView();
  const isScrolledUp = useChatState((state) => state.atLiveEnd === false) || isDetached;
  const unreadBelow = useChatState((state) => state.unreadBelow);
  const listedUnread = useListedUnread(chatId);
  const arrivedCount = useMessageStore(({ byConversation }) =>
    countArrivedBelow(byConversation[chatId], listedUnread),
  );
  const isHidden = useChatState((state) => state.menu !== null || state.isRecording);
  const isCovered = useStickerSuggestionsOpen((state) => state.open);
  const { mentions, reactions, comments } = attention;
  if (isHidden) return null;
  return (
    <View pointerEvents="box-none" style={[styles.stack, { bottom: coveredBottom + BOTTOM_OFFSET }]}>
      <JumpButton
        icon="message-circle"
        label="К новым комментариям"
        count={comments.length}
        onPress={attention.goToComments}
      />
      <JumpButton
        icon="heart"
        label="К новым реакциям"
        count={reactions.length}
        onPress={attention.goToReaction}
      />
      <JumpButton
        icon="at-sign"
        label="К упоминанию"
        count={mentions.length}
        onPress={attention.goToMention}
      />
      {isScrolledUp && !isCovered ? (
        <JumpButton
          icon="chevron-down"
          label="К последнему сообщению"
          count={unreadBelow + arrivedCount}
          alwaysVisible
          onPress={onGoDown}
        />
      ) : null}
    </View>
  );
}

/** Space below the newest message, so that the buttons do not cover it while the user reads at the end. */
export function JumpButtonsSpacer({ attention }: Pick<JumpButtonsProps, 'attention'>) {
  const visibleButtons = [attention.mentions, attention.reactions, attention.comments].filter(
    ({ length }) => length > 0,
  );
  if (visibleButtons.length === 0) return null;
  return (
    <View style={{ height: BOTTOM_OFFSET - END_PADDING + visibleButtons.length * (BUTTON_HEIGHT + GAP) }} />
  );
}

interface JumpButtonProps {
  icon: ComponentProps<typeof Feather>['name'];
  label: string;
  count: number;
  /** Displayed even if there is nothing to count. */
  alwaysVisible?: boolean;
  onPress(): void;
}

function JumpButton({ icon, label, count, alwaysVisible, onPress }: JumpButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  if (count === 0 && !alwaysVisible) return null;
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={count > 0 ? `${label}, новых: ${count}` : label}
      {...hitArea({ left: 6, right: 6 })}
      style={styles.button}
      onPress={onPress}
    >
      <View style={styles.circle}>
        <Feather name={icon} size={icon === 'chevron-down' ? 22 : 18} color={colors.text} />
      </View>
      {count > 0 ? (
        <View style={styles.badge}>
          <Text style={styles.badgeText}>{count > 99 ? '99+' : count}</Text>
        </View>
      ) : null}
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  stack: { position: 'absolute', right: 6, gap: GAP },
  button: { width: 58, height: BUTTON_HEIGHT, alignItems: 'center', justifyContent: 'flex-end' },
  circle: {
    width: 42,
    height: 42,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 21,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surfaceElevated,
  },
  badge: {
    position: 'absolute',
    top: 0,
    right: 4,
    minWidth: 20,
    height: 20,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 5,
    borderRadius: 10,
    backgroundColor: colors.accent,
  },
  badgeText: { color: colors.onAccent, fontSize: 11, fontWeight: '700' },
}));
