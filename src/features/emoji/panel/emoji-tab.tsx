import { useEffect, useEffectEvent, useState } from 'react';
import { Keyboard, Text, View } from 'react-native';
import { getFrequentlyUsedEmojis, recordEmojiUsage } from '@/storage/reaction-usage';
import { ListSearchField } from '@/ui/list-search-field';
import { makeStyles } from '@/ui/theme/make-styles';
import {
  buildEmojiEntries,
  buildEmojiSearchEntries,
  countEmojiColumns,
  type EmojiEntry,
  SIDE_PADDING,
} from './emoji-entries';
import { EmojiList } from './emoji-list';
import { EmojiRow } from './emoji-row';
import { PanelBottomFade } from './panel-bottom-fade';
import { PanelPlaceholder } from './panel-placeholder';
import { useMeasuredWidth } from './use-measured-width';

const MAX_FREQUENT_EMOJIS = 16;

interface EmojiTabProps {
  onSelect(emoji: string): void;
  onScrollY?(offset: number): void;
  bottomPad?: number;
  bottomInset?: number;
  /** The list fades out at the bottom. */
  fade?: boolean;
  onSearchFocusChange?(focused: boolean): void;
}

export function EmojiTab(props: EmojiTabProps) {
  const { onSelect, onScrollY, bottomPad = 0, bottomInset = 0, fade = false, onSearchFocusChange } = props;
  const styles = useStyles();
  const [query, setQuery] = useState('');
  const { width, measureProps } = useMeasuredWidth();
  const frequent = useFrequentEmojis();

  const leaveSearch = useEffectEvent(() => onSearchFocusChange?.(false));
  useEffect(() => {
    const subscription = Keyboard.addListener('keyboardDidHide', () => leaveSearch());
    return () => subscription.remove();
  }, []);

  const columns = countEmojiColumns(width);
  const isSearching = query.trim() !== '';
  const entries = isSearching
    ? buildEmojiSearchEntries(columns, query)
    : buildEmojiEntries(columns, frequent);
  const hasNoResults = isSearching && entries.length === 0;

  const select = (emoji: string) => {
    recordEmojiUsage(emoji).catch(() => {}); // this use is then not counted
    onSelect(emoji);
  };
  const renderEntry = (entry: EmojiEntry) =>
    'heading' in entry ? (
      <Text style={styles.heading} accessibilityRole="header">
        {entry.heading}
      </Text>
    ) : (
      <EmojiRow
        emojis={entry.emojis}
        onSelect={select}
        sidePad={SIDE_PADDING}
        cellSize={(width - 2 * SIDE_PADDING) / columns}
      />
    );
  return (
    <View style={styles.tab}>
      <ListSearchField
        value={query}
        onChangeText={setQuery}
        placeholder="Поиск эмодзи"
        raised
        onClear={() => setQuery('')}
        onFocus={() => onSearchFocusChange?.(true)}
        onBlur={() => onSearchFocusChange?.(false)}
      />
      <View style={styles.tab} {...measureProps}>
        {width > 0 && hasNoResults ? <PanelPlaceholder text="Ничего не нашли" /> : null}
        {width > 0 && !hasNoResults ? (
          <EmojiList
            entries={entries}
            renderEntry={renderEntry}
            keyboardShouldPersistTaps="handled"
            showsVerticalScrollIndicator={false}
            contentContainerStyle={{ paddingBottom: bottomPad }}
            scrollEventThrottle={32}
            onScroll={({ nativeEvent }) => onScrollY?.(nativeEvent.contentOffset.y)}
          />
        ) : null}
        {fade ? <PanelBottomFade bottomInset={bottomInset} /> : null}
      </View>
    </View>
  );
}

/**
 * Returns the emoji that were frequent when the tab opened, so that picking one does not move others under
 * the finger.
 */
function useFrequentEmojis(): string[] {
  const [emojis, setEmojis] = useState<string[]>([]);
  useEffect(() => {
    getFrequentlyUsedEmojis(MAX_FREQUENT_EMOJIS).then(setEmojis, () => {}); // the section is omitted
  }, []);
  return emojis;
}

const useStyles = makeStyles((colors) => ({
  tab: { flex: 1 },
  heading: {
    paddingTop: 12,
    paddingBottom: 4,
    paddingHorizontal: 16,
    color: colors.textSecondary,
    fontSize: 12,
    fontWeight: '600',
    textTransform: 'uppercase',
  },
}));
