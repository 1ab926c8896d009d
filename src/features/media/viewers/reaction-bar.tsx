import { useEffect, useEffectEvent, useState } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { ReactionMenuEmoji } from '@/features/emoji/reactions/menu-emoji';
import type { MediaViewerActions } from '@/model/types/media';
import { useBackPress } from '@/ui/back-press';
import { hitArea } from '@/ui/hit-area';
import { IconButton } from '@/ui/icon-button';
import { lazyComponent } from '@/ui/lazy-component';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { ReactionSheet } from './reaction-sheet';
import { ReplyPill } from './reply-pill';
import { useReply } from './use-reply';

const EmojiPicker = lazyComponent(() =>
  import('@/features/emoji/panel/emoji-picker').then((file) => file.EmojiPicker),
);

const VIEWER_QUICK_REACTIONS = ['👍', '😂'];
const VIEWER_EXPANDED_REACTIONS = ['👍', '❤️', '😂', '😮', '😢', '🙏', '🔥'];
const BUTTON_SIZE = 40;
const RAISED_COLOR = 'rgba(255,255,255,0.16)';

interface MediaViewerReactionBarProps {
  /** Actions for the message of the current image or video. Without them, there is no bar. */
  actions: MediaViewerActions | null;
  /** Space kept free below the bar. */
  bottomInset: number;
  isKeyboardVisible: boolean;
  /** Closes the viewer. */
  onClose(): void;
  /** Shown beside the quoted message. */
  thumbnailUri?: string;
  /** Called when the user starts or stops composing a reply. Until they stop, the bar must stay visible. */
  onComposing?(isComposing: boolean): void;
  /** Reports whether there is an unsent reply, which would be lost if the viewer closed. */
  onUnsentReplyChange(hasUnsentReply: boolean): void;
}

/** Bar at the bottom of a viewer, for reactions and replies to the current message. */
export function MediaViewerReactionBar({ actions, ...props }: MediaViewerReactionBarProps) {
  return actions && <Bar actions={actions} {...props} />;
}

function Bar(props: MediaViewerReactionBarProps & { actions: MediaViewerActions }) {
  const { actions, bottomInset, isKeyboardVisible, onClose, thumbnailUri } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const [isExpanded, setExpanded] = useState(false);
  const [isSheetOpen, setSheetOpen] = useState(false);
  const { ownReaction, react } = useOwnReaction(actions);
  const reply = useReply(actions, onClose);
  useNotifyWhile(reply.isComposing, props.onComposing);
  useNotifyWhile(reply.isUnsent, props.onUnsentReplyChange);
  const canReact = actions.onReact !== undefined && !reply.isComposing;
  useBackPress(canReact && isExpanded, () => setExpanded(false));

  const selectReaction = (emoji: string) => {
    react(emoji);
    setExpanded(false);
    setSheetOpen(false);
  };
  const openReactionSheet = () => {
    setExpanded(false);
    setSheetOpen(true);
  };
  if (!actions.onReply && !actions.onReact) return null;
  return (
    <View
      style={[styles.bar, { paddingBottom: isKeyboardVisible ? 10 : bottomInset + 10 }]}
      pointerEvents="box-none"
    >
      {canReact && isExpanded ? (
        <View style={styles.allReactions}>
          {VIEWER_EXPANDED_REACTIONS.map((emoji) => (
            <Reaction
              key={emoji}
              emoji={emoji}
              size={24}
              isOwn={emoji === ownReaction}
              onPress={selectReaction}
            />
          ))}
          <RoundButton icon="plus" label="Все реакции" onPress={openReactionSheet} />
        </View>
      ) : null}
      <View style={styles.row} pointerEvents="box-none">
        {actions.onReply ? (
          <ReplyPill reply={reply} actions={actions} thumbnailUri={thumbnailUri} />
        ) : (
          <View style={styles.space} />
        )}
        {reply.isRecording && actions.onReplyVoice ? (
          <RoundButton
            icon="send"
            label="Отправить голосовой ответ"
            color={colors.onAccent}
            backgroundColor={colors.accent}
            onPress={() => void reply.voice.stopRecording(/* send */ true)}
          />
        ) : null}
        {canReact ? (
          <>
            {VIEWER_QUICK_REACTIONS.map((emoji) => (
              <Reaction
                key={emoji}
                emoji={emoji}
                size={22}
                isOwn={emoji === ownReaction}
                isRaised
                onPress={selectReaction}
              />
            ))}
            <RoundButton
              icon={isExpanded ? 'chevron-down' : 'chevron-up'}
              label={isExpanded ? 'Меньше реакций' : 'Больше реакций'}
              backgroundColor={RAISED_COLOR}
              onPress={() => setExpanded(!isExpanded)}
            />
          </>
        ) : null}
      </View>
      {reply.isEmojiPanelOpen ? (
        <View style={styles.panel}>
          <EmojiPicker onSelect={reply.addText} />
        </View>
      ) : null}
      {isSheetOpen ? <ReactionSheet onSelect={selectReaction} onClose={() => setSheetOpen(false)} /> : null}
    </View>
  );
}

/** Reports when something starts, and when it ends or the bar unmounts. */
function useNotifyWhile(isOn: boolean, notify?: (isOn: boolean) => void) {
  const handleChange = useEffectEvent((value: boolean) => notify?.(value));
  useEffect(() => {
    if (!isOn) return;
    handleChange(true);
    return () => handleChange(false);
  }, [isOn]);
}

/** Shows a tapped reaction immediately, until the chat reports the message's state. */
function useOwnReaction(actions: MediaViewerActions) {
  const reportedState = { actions, ownReaction: actions.ownReactionEmoji ?? null };
  const [displayedState, setDisplayedState] = useState(reportedState);
  if (displayedState.actions !== actions) setDisplayedState(reportedState);
  const { ownReaction } = displayedState;
  return {
    ownReaction,
    react(emoji: string) {
      setDisplayedState({ actions, ownReaction: emoji === ownReaction ? null : emoji });
      actions.onReact?.(emoji);
    },
  };
}

interface ReactionProps {
  emoji: string;
  size: number;
  isOwn: boolean;
  /** Has a round background. */
  isRaised?: boolean;
  onPress(emoji: string): void;
}

function Reaction({ emoji, size, isOwn, isRaised, onPress }: ReactionProps) {
  const styles = useStyles();
  return (
    <Pressable
      {...hitArea(2)}
      accessibilityRole="button"
      accessibilityLabel={`Реакция ${emoji}`}
      aria-pressed={isOwn}
      style={pressFade([styles.round, isRaised && styles.raised, isOwn && styles.accent])}
      onPress={() => onPress(emoji)}
    >
      <ReactionMenuEmoji emoji={emoji} size={size} textStyle={{ fontSize: size }} />
    </Pressable>
  );
}

interface RoundButtonProps {
  icon: 'plus' | 'send' | 'chevron-up' | 'chevron-down';
  label: string;
  color?: string;
  backgroundColor?: string;
  onPress(): void;
}

function RoundButton({ icon, label, color = '#FFFFFF', backgroundColor, onPress }: RoundButtonProps) {
  return (
    <IconButton
      icon={icon}
      color={color}
      backgroundSize={BUTTON_SIZE}
      backgroundColor={backgroundColor}
      hitSlop={2}
      label={label}
      onPress={onPress}
    />
  );
}

const useStyles = makeStyles((colors) => ({
  bar: { gap: 8, paddingHorizontal: 12 },
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: 8 },
  space: { flex: 1 },
  allReactions: {
    flexDirection: 'row',
    alignSelf: 'flex-end',
    gap: 2,
    padding: 4,
    borderRadius: BUTTON_SIZE / 2 + 4,
    backgroundColor: 'rgba(40,40,44,0.92)',
  },
  round: {
    width: BUTTON_SIZE,
    height: BUTTON_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: BUTTON_SIZE / 2,
  },
  raised: { backgroundColor: RAISED_COLOR },
  accent: { backgroundColor: colors.accent },
  panel: {
    height: 300,
    overflow: 'hidden',
    borderRadius: 16,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    backgroundColor: colors.background,
  },
}));
