import { useEffect, useState } from 'react';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';
import { getFrequentlyUsedReactions } from '@/storage/reaction-usage';
import { makeStyles } from '@/ui/theme/make-styles';
import { REACTION_ROW_HEIGHT, REACTION_SEARCH_BLOCK_HEIGHT } from './picker-measures';
import { quickReactionRow, REACTION_EMOJI } from './reaction-emojis';
import { ReactionEmojiPicker } from './reaction-picker';
import type { PickerExpansion } from './use-picker-expansion';

const QUICK_REACTION_COUNT = 6;
/** More than are displayed, because some of them may not be offered as reactions. */
const MAX_FREQUENT_REACTIONS = 24;
const NONE: readonly string[] = [];

interface ExpandableReactionsProps {
  position: { left: number; top: number; width: number };
  /** Extra height when all reactions are shown. */
  gridHeight: number;
  expansion: PickerExpansion;
  ownEmoji: string | null;
  /** Also allowed in the quick row, although the grid does not offer them, and preferred to the defaults. */
  extraReactions?: readonly string[];
  onReact(emoji: string): void;
}

/** Overlay with the user's most used reactions, which expands to all of them. */
export function ExpandableReactions(props: ExpandableReactionsProps) {
  const { position, gridHeight, expansion, ownEmoji, extraReactions = NONE, onReact } = props;
  const styles = useStyles();
  const { isExpanded, isGridVisible, progress, toggle } = expansion;
  const pillStyle = useAnimatedStyle(() => ({
    transform: [{ translateY: -REACTION_SEARCH_BLOCK_HEIGHT * progress.get() }],
  }));
  const searchStyle = useAnimatedStyle(() => ({
    height: REACTION_SEARCH_BLOCK_HEIGHT * progress.get(),
    opacity: progress.get(),
  }));
  const contentStyle = useAnimatedStyle(() => ({
    height: REACTION_ROW_HEIGHT + gridHeight * progress.get(),
  }));
  return (
    <Animated.View style={[styles.pill, isGridVisible && styles.open, position, pillStyle]}>
      <ReactionEmojiPicker
        onSelect={onReact}
        topRow={{
          emojis: useQuickReactions(extraReactions),
          ownReactionEmoji: ownEmoji,
          onReactTopRow: onReact,
          expanded: isExpanded,
          showExpandedContent: isGridVisible,
          onToggleExpand: toggle,
          searchAnimatedStyle: searchStyle,
          expandedContentAnimatedStyle: contentStyle,
        }}
      />
    </Animated.View>
  );
}

/** Returns the user's most used reactions, and defaults until they are loaded. */
function useQuickReactions(extraReactions: readonly string[]): readonly string[] {
  const [emojis, setEmojis] = useState(() => REACTION_EMOJI.slice(0, QUICK_REACTION_COUNT));
  useEffect(() => {
    let isCancelled = false;
    getFrequentlyUsedReactions(MAX_FREQUENT_REACTIONS).then(
      (frequent) => {
        const preferredReactions = quickReactionRow(frequent, extraReactions, QUICK_REACTION_COUNT);
        if (!isCancelled)
          setEmojis(quickReactionRow(preferredReactions, REACTION_EMOJI, QUICK_REACTION_COUNT));
      },
      () => {}, // the defaults stay
    );
    return () => {
      isCancelled = true;
    };
  }, [extraReactions]);
  return emojis;
}

const useStyles = makeStyles((colors) => ({
  pill: {
    position: 'absolute',
    borderRadius: REACTION_ROW_HEIGHT / 2,
    backgroundColor: colors.surfaceElevated,
    boxShadow: '0 8px 28px rgba(0,0,0,0.28)',
  },
  open: { zIndex: 1 }, // above the card; while closed, its shadow would darken the card
}));
