import Feather from '@expo/vector-icons/Feather';
import { type ComponentRef, useRef } from 'react';
import { Pressable, Text, View } from 'react-native';
import type { ReactionGroup } from '@/features/chat/rows/reactions';
import { useReactionEffectRun } from '@/features/emoji/reactions/effects';
import { ReactionPillEmoji } from '@/features/emoji/reactions/pill-emoji';
import { pluralWord } from '@/model/plural';
import type { FeedItem, FeedSource } from '@/model/types/feed';
import type { GlyphName } from '@/ui/glyphs';
import { hitArea } from '@/ui/hit-area';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { feedHasComments, feedReplyRoute, forwardFeedItem, openFeedComments } from '../actions/item-actions';
import { reactToFeedItem } from '../actions/react-to-feed-item';
import { groupReactions } from './reaction-groups';

interface CardReactionsProps {
  item: FeedItem;
  ownId: string | null;
  /** `y` is the button's position in the window. Null where reactions are not possible. */
  onPick: ((item: FeedItem, y: number) => void) | null;
}

export function CardReactions({ item, ownId, onPick }: CardReactionsProps) {
  const styles = useStyles();
  return (
    <View style={styles.reactions}>
      {groupReactions(item, ownId).map((group) => (
        <Reaction key={group.emoji} item={item} group={group} disabled={!onPick} />
      ))}
      {onPick ? <AddReactionButton onPress={(y) => onPick(item, y)} /> : null}
    </View>
  );
}

interface ReactionProps {
  item: FeedItem;
  group: ReactionGroup;
  disabled: boolean;
}

function Reaction({ item, group: { emoji, count, isOwn }, disabled }: ReactionProps) {
  const styles = useStyles();
  const isNew = useReactionEffectRun(item.messageId, emoji) > 0;
  return (
    <Pressable
      {...hitArea(3)}
      style={[styles.pill, isOwn && styles.ownPill, isNew && styles.newPill]}
      disabled={disabled}
      onPress={() => reactToFeedItem(item, emoji)}
      accessibilityRole="button"
      accessibilityLabel={`Реакция ${emoji}, ${count}`}
      aria-pressed={isOwn}
    >
      <ReactionPillEmoji messageId={item.messageId} emoji={emoji} size={16} textStyle={styles.emoji} />
      {count > 1 ? <Text style={[styles.count, isOwn && styles.ownCount]}>{count}</Text> : null}
    </Pressable>
  );
}

function AddReactionButton({ onPress }: { onPress(y: number): void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const button = useRef<ComponentRef<typeof View>>(null);
  return (
    <Pressable
      ref={button}
      {...hitArea(3)}
      style={pressFade(styles.add)}
      // A key press has no position, so the button's own is used.
      onPress={() => button.current?.measureInWindow((_x, y, _width, height) => onPress(y + height / 2))}
      accessibilityRole="button"
      accessibilityLabel="Добавить реакцию"
    >
      <Feather name="plus" size={16} color={colors.textSecondary} />
    </Pressable>
  );
}

interface CardActionsProps {
  item: FeedItem;
  source: FeedSource | undefined;
  ownId: string | null;
  /** There is space for text beside the icons. */
  hasLabels: boolean;
  onReply(item: FeedItem): void;
}

export function CardActions({ item, source, ownId, hasLabels, onReply }: CardActionsProps) {
  const styles = useStyles();
  const commentCount = item.discussionCommentCount ?? 0;
  const countText = hasLabels
    ? `${commentCount} ${pluralWord(commentCount, 'комментарий', 'комментария', 'комментариев')}`
    : String(commentCount);
  const getLabel = (label: string) => (hasLabels ? label : null);
  // Replies to a channel go to the comments, which have their own button.
  const hasReplyButton = item.kind !== 'channel' && feedReplyRoute(item, source, ownId) !== null;
  return (
    <View style={styles.actions}>
      {feedHasComments(item, source) ? (
        <ActionButton
          icon="message-circle"
          name="Комментировать"
          text={commentCount > 0 ? countText : getLabel('Комментировать')}
          onPress={() => void openFeedComments(item)}
        />
      ) : null}
      {hasReplyButton ? (
        <ActionButton
          icon="corner-up-left"
          name="Ответить"
          text={getLabel('Ответить')}
          onPress={() => onReply(item)}
        />
      ) : null}
      {item.kind === 'system' ? null : (
        <ActionButton
          icon="corner-up-right"
          name="Поделиться"
          text={getLabel('Поделиться')}
          onPress={() => forwardFeedItem(item)}
        />
      )}
    </View>
  );
}

interface ActionButtonProps {
  icon: GlyphName;
  /** For screen readers. */
  name: string;
  text: string | null;
  onPress(): void;
}

function ActionButton({ icon, name, text, onPress }: ActionButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      {...hitArea(7)}
      style={pressFade(styles.action)}
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel={text && text !== name ? `${name}, ${text}` : name}
    >
      <Feather name={icon} size={19} color={colors.textSecondary} />
      {text ? <Text style={styles.actionText}>{text}</Text> : null}
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  reactions: { flexShrink: 1, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 6 },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    height: 30,
    paddingHorizontal: 9,
    borderRadius: 15,
    backgroundColor: colors.fillSubtle,
  },
  ownPill: { backgroundColor: colors.accent },
  newPill: { zIndex: 1 }, // its effect plays above the other pills
  emoji: { fontSize: 16, lineHeight: 20 },
  count: { color: colors.text, fontSize: 13, fontWeight: '600' },
  ownCount: { color: colors.onAccent },
  add: {
    width: 32,
    height: 30,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: 15,
  },
  actions: { flexDirection: 'row', alignItems: 'center', gap: 16, minHeight: 30 },
  action: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  actionText: { color: colors.textSecondary, fontSize: 13, lineHeight: 17, fontWeight: '500' },
}));
