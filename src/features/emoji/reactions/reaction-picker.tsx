import Feather from '@expo/vector-icons/Feather';
import { type ComponentProps, type ReactNode, useEffect, useState } from 'react';
import { Pressable, ScrollView, type StyleProp, Text, View, type ViewStyle } from 'react-native';
import Animated, {
  type AnimatedStyle,
  type SharedValue,
  useAnimatedRef,
  useAnimatedScrollHandler,
  useAnimatedStyle,
  useSharedValue,
} from 'react-native-reanimated';
import { hitArea } from '@/ui/hit-area';
import { lazyValue, useLazyValue } from '@/ui/lazy-component';
import { ListSearchField } from '@/ui/list-search-field';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { ReactionMenuEmoji } from './menu-emoji';
import { REACTION_ROW_HEIGHT } from './picker-measures';
import { getRemainingReactions, isReactionEmoji, REACTION_EMOJIS } from './reaction-emojis';

const CELL_SIZE = 42;
const CELLS_PER_ROW = 7;
/** Height of the quick row above the grid, where its cells keep their position. */
const TOP_ROW_HEIGHT = 49;

/** Search keywords of all emoji. */
const emojiSearch = lazyValue(() => import('../emoji-search'));

/** The quick row, which expands to the full picker. Its parent keeps the state and animates the parts. */
export interface ReactionPickerTopRow {
  emojis: readonly string[];
  ownReactionEmoji?: string | null;
  onReactTopRow(emoji: string): void;
  expanded: boolean;
  /** Search and grid are rendered; they stay until the row has closed. */
  showExpandedContent: boolean;
  onToggleExpand(): void;
  /** Expands the search from zero height. */
  searchAnimatedStyle: StyleProp<AnimatedStyle<ViewStyle>>;
  /** Expands the quick row by the height of the grid. */
  expandedContentAnimatedStyle: StyleProp<AnimatedStyle<ViewStyle>>;
}

interface ReactionEmojiPickerProps {
  /** For reactions picked in the grid. */
  onSelect(emoji: string): void;
  topRow?: ReactionPickerTopRow;
}

export function ReactionEmojiPicker({ onSelect, topRow }: ReactionEmojiPickerProps) {
  return topRow ? (
    <ExpandablePicker onSelect={onSelect} topRow={topRow} />
  ) : (
    <FullPicker onSelect={onSelect} />
  );
}

/** Returns the reactions that match the text, or null without a search. */
function useReactionSearch(text: string): string[] | null {
  const search = useLazyValue(emojiSearch, { isUserWaiting: true });
  if (!search || !text.trim()) return null;
  return [...new Set(search.searchEmojis(text).map(({ emoji }) => emoji))].filter(isReactionEmoji);
}

type SearchFieldProps = Pick<ComponentProps<typeof ListSearchField>, 'value' | 'onChangeText' | 'style'>;

const SearchField = (props: SearchFieldProps) => (
  <ListSearchField
    {...props}
    small
    placeholder="Поиск"
    label="Поиск реакций"
    onClear={() => props.onChangeText('')}
  />
);

function FullPicker({ onSelect }: { onSelect(emoji: string): void }) {
  const styles = useStyles();
  const [text, setText] = useState('');
  const emojis = useReactionSearch(text) ?? REACTION_EMOJIS;
  return (
    <ScrollView style={styles.fullPicker} keyboardShouldPersistTaps="always" nestedScrollEnabled>
      <SearchField value={text} onChangeText={setText} style={styles.fullPickerSearch} />
      {emojis.length === 0 ? <NoResults /> : null}
      <View style={styles.wrapped}>
        {emojis.map((emoji) => (
          <ReactionCell key={emoji} emoji={emoji} onPress={onSelect} />
        ))}
      </View>
    </ScrollView>
  );
}

type ExpandablePickerProps = Required<ReactionEmojiPickerProps>;

function ExpandablePicker({ onSelect, topRow }: ExpandablePickerProps) {
  const styles = useStyles();
  const [text, setText] = useState('');
  const { emojis, ownReactionEmoji, expanded, showExpandedContent, onReactTopRow } = topRow;
  const { next, grid } = getRemainingReactions(emojis);

  const list = useAnimatedRef<Animated.ScrollView>();
  const scrollY = useSharedValue(0);
  const viewportHeight = useSharedValue(0);
  const onScroll = useAnimatedScrollHandler(({ contentOffset }) => scrollY.set(contentOffset.y));
  useEffect(() => {
    if (!expanded) list.current?.scrollTo({ y: 0, animated: false });
  }, [expanded, list]);

  return (
    <>
      {showExpandedContent ? (
        <Animated.View style={[styles.search, topRow.searchAnimatedStyle]}>
          <SearchField value={text} onChangeText={setText} style={styles.searchField} />
        </Animated.View>
      ) : null}
      <Animated.View style={[styles.box, showExpandedContent && topRow.expandedContentAnimatedStyle]}>
        <Animated.ScrollView
          ref={list}
          scrollEnabled={expanded}
          showsVerticalScrollIndicator={false}
          keyboardShouldPersistTaps="always"
          nestedScrollEnabled
          scrollEventThrottle={16}
          onScroll={onScroll}
          onLayout={({ nativeEvent }) => viewportHeight.set(nativeEvent.layout.height)}
        >
          <View style={styles.topRow}>
            {emojis.map((emoji) => (
              <ReactionCell
                key={emoji}
                emoji={emoji}
                isOwn={emoji === ownReactionEmoji}
                onPress={onReactTopRow}
              />
            ))}
            {expanded ? (
              <ReactionCell emoji={next} onPress={onReactTopRow} />
            ) : (
              <ExpandButton onPress={topRow.onToggleExpand} />
            )}
          </View>
          {showExpandedContent ? (
            <TiltedGrid
              emojis={grid}
              text={text}
              onSelect={onSelect}
              scrollY={scrollY}
              viewportHeight={viewportHeight}
            />
          ) : null}
        </Animated.ScrollView>
      </Animated.View>
    </>
  );
}

interface TiltedGridProps {
  emojis: readonly string[];
  text: string;
  onSelect(emoji: string): void;
  scrollY: SharedValue<number>;
  viewportHeight: SharedValue<number>;
}

function TiltedGrid({ emojis, text, onSelect, scrollY, viewportHeight }: TiltedGridProps) {
  const styles = useStyles();
  const displayedEmojis = useReactionSearch(text) ?? emojis;
  if (displayedEmojis.length === 0) return <NoResults />;
  const rowStarts = displayedEmojis.flatMap((_emoji, index) => (index % CELLS_PER_ROW === 0 ? [index] : []));
  return rowStarts.map((start, row) => (
    <TiltRow
      key={start}
      top={TOP_ROW_HEIGHT + CELL_SIZE * row}
      scrollY={scrollY}
      viewportHeight={viewportHeight}
      style={styles.gridRow}
    >
      {displayedEmojis.slice(start, start + CELLS_PER_ROW).map((emoji) => (
        <ReactionCell key={emoji} emoji={emoji} onPress={onSelect} />
      ))}
    </TiltRow>
  ));
}

interface TiltRowProps {
  /** Offset within the scrolled content. */
  top: number;
  scrollY: SharedValue<number>;
  viewportHeight: SharedValue<number>;
  style: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** A row that is tilted at the lower edge of the viewport, and straightens as it scrolls into view. */
export function TiltRow({ top, scrollY, viewportHeight, style, children }: TiltRowProps) {
  const tiltStyle = useAnimatedStyle(() => {
    const visibleHeight = scrollY.get() + viewportHeight.get() - top;
    const progress = Math.min(1, Math.max(0, visibleHeight / CELL_SIZE));
    return {
      opacity: 0.25 + 0.75 * progress,
      transform: [
        { perspective: 420 },
        { translateY: (1 - progress) * -6 },
        { rotateX: `${-(1 - progress) * 58}deg` },
        { scale: 0.88 + 0.12 * progress },
      ],
    };
  });
  return <Animated.View style={[style, tiltStyle]}>{children}</Animated.View>;
}

interface ReactionCellProps {
  emoji: string;
  isOwn?: boolean;
  onPress(emoji: string): void;
}

function ReactionCell({ emoji, isOwn = false, onPress }: ReactionCellProps) {
  const styles = useStyles();
  return (
    <Pressable
      {...hitArea(2)}
      accessibilityRole="button"
      accessibilityLabel={`Реакция ${emoji}`}
      accessibilityState={{ selected: isOwn }}
      aria-pressed={isOwn}
      style={({ pressed }) => [styles.cell, isOwn && styles.ownCell, pressed && styles.pressed]}
      onPress={() => onPress(emoji)}
    >
      <ReactionMenuEmoji emoji={emoji} textStyle={styles.emoji} />
    </Pressable>
  );
}

function ExpandButton({ onPress }: { onPress(): void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      {...hitArea(2)}
      accessibilityRole="button"
      accessibilityLabel="Все реакции"
      style={({ pressed }) => [styles.cell, pressed && styles.pressed]}
      onPress={onPress}
    >
      <Feather name="chevron-down" size={18} color={colors.textSecondary} />
    </Pressable>
  );
}

function NoResults() {
  const styles = useStyles();
  return <Text style={styles.noResults}>Ничего не нашли</Text>;
}

const useStyles = makeStyles((colors) => ({
  fullPicker: { flex: 1, marginTop: 4 },
  fullPickerSearch: { marginBottom: 6 },
  wrapped: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'center',
    paddingHorizontal: 8,
    paddingTop: 4,
  },
  search: { height: 0, overflow: 'hidden' },
  searchField: { marginTop: 8 },
  box: { height: REACTION_ROW_HEIGHT, overflow: 'hidden' },
  topRow: {
    flexDirection: 'row',
    justifyContent: 'center',
    height: TOP_ROW_HEIGHT,
    paddingTop: TOP_ROW_HEIGHT - CELL_SIZE,
  },
  gridRow: { flexDirection: 'row', justifyContent: 'center', height: CELL_SIZE, paddingHorizontal: 8 },
  cell: {
    width: CELL_SIZE,
    height: CELL_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: CELL_SIZE / 2,
  },
  // The elevated surface would be white on white in light themes.
  ownCell: { backgroundColor: colors.fillSubtle },
  pressed: { opacity: 0.6 },
  emoji: { fontSize: 26, lineHeight: 32 },
  noResults: { paddingVertical: 24, color: colors.textSecondary, fontSize: 13, textAlign: 'center' },
}));
