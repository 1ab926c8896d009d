import { type RefObject, useEffect, useRef, useState } from 'react';
import { FlatList, type HostInstance, Pressable, type StyleProp, View, type ViewStyle } from 'react-native';
import { useEscapeKey } from '@/ui/back-press';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { isMouseDevice } from '@/ui/pointer';
import { makeStyles } from '@/ui/theme/make-styles';
import type { SuggestionRow } from './suggestion-row';
import { useSuggestionKeys } from './use-suggestion-keys';

interface SuggestionListProps {
  rows: SuggestionRow[];
  style?: StyleProp<ViewStyle>;
}

/**
 * Completes the text in the field below, which must share its container: arrow keys move through the rows,
 * Enter and Tab choose the highlighted one, Escape closes the list until something else is being completed.
 */
export function SuggestionList({ rows, style }: SuggestionListProps) {
  const styles = useStyles();
  const panel = useRef<HostInstance>(null);
  const list = useRef<FlatList<SuggestionRow>>(null);
  const [isClosed, setClosed] = useState(false);
  if (isClosed && rows.length === 0) setClosed(false);
  const isOpen = rows.length > 0 && !isClosed;
  useEscapeKey(isOpen, () => setClosed(true));
  const highlighted = useHighlightedRow(panel, isOpen, rows);
  const index = highlighted ? rows.indexOf(highlighted) : -1;
  useEffect(() => {
    if (index >= 0) list.current?.scrollToIndex({ index, viewPosition: 0.5, animated: false });
  }, [index]);

  if (!isOpen) return null;
  return (
    <View ref={panel} {...keepFocusOnPress} style={[styles.panel, style]}>
      <FlatList
        ref={list}
        data={rows}
        extraData={highlighted?.key}
        renderItem={({ item }) => <Row {...item} isHighlighted={item === highlighted} />}
        keyboardShouldPersistTaps="always"
        // A group may have thousands of members.
        initialNumToRender={6}
        windowSize={3}
        onScrollToIndexFailed={() => {}} // a held arrow key outruns rendering; the next step scrolls
      />
    </View>
  );
}

const STEPS: Record<string, 1 | -1> = { ArrowDown: 1, ArrowUp: -1 };

/** Returns the highlighted row, on devices with a keyboard. */
function useHighlightedRow(panel: RefObject<HostInstance | null>, isOpen: boolean, rows: SuggestionRow[]) {
  /** Chosen with an arrow key since the text last changed. */
  const [chosenKey, setChosenKey] = useState<string | null>(null);
  const hasKeyboard = isOpen && isMouseDevice();
  const choices = rows.filter(({ onChoose }) => onChoose);
  const highlighted = hasKeyboard
    ? (choices.find(({ key }) => key === chosenKey) ?? choices.find(({ isDefault }) => isDefault))
    : undefined;
  useSuggestionKeys(panel, hasKeyboard, {
    onKeyDown(key) {
      const step = STEPS[key];
      if (step && choices.length > 0) {
        const nextIndex = highlighted ? choices.indexOf(highlighted) + step : 0;
        setChosenKey(choices[Math.min(Math.max(nextIndex, 0), choices.length - 1)]!.key);
        return true;
      }
      if (!highlighted || (key !== 'Enter' && key !== 'Tab')) return false;
      highlighted.onChoose?.();
      return true;
    },
    onTextChange: () => setChosenKey(null),
  });
  return highlighted;
}

function Row({ render, onChoose, isHighlighted }: SuggestionRow & { isHighlighted: boolean }) {
  const styles = useStyles();
  if (!onChoose) return <View style={styles.row}>{render()}</View>;
  return (
    <Pressable
      accessibilityRole="button"
      style={({ pressed }) => [styles.row, (pressed || isHighlighted) && styles.highlighted]}
      onPress={onChoose}
    >
      {render()}
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  panel: { maxHeight: 232, borderBottomWidth: 1, borderBottomColor: colors.border },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    minHeight: 44,
    marginHorizontal: 4,
    paddingHorizontal: 10,
    paddingVertical: 4,
    borderRadius: 17, // fits the corners of the bar
  },
  highlighted: { backgroundColor: colors.fillSubtle },
}));
