import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Keyboard, useWindowDimensions, View } from 'react-native';
import type { StickerLink } from '@/model/contents/sticker';
import { useStickersStore } from '@/store/stickers-store';
import { IconButton } from '@/ui/icon-button';
import { ListSearchField } from '@/ui/list-search-field';
import { useTheme } from '@/ui/theme/use-theme';
import { useRefreshPacks } from '../packs/use-refresh-packs';
import { PanelBottomFade } from './panel-bottom-fade';
import type { PanelTabProps } from './panel-tab-props';
import { buildStickerEntries, buildStickerSearchEntries, stickerGrid } from './sticker-entries';
import { StickerList, type StickerListHandle } from './sticker-list';
import { StickerPackTabs } from './sticker-pack-tabs';
import { StickerPreview } from './sticker-preview';
import { StickerQuickFilters } from './sticker-quick-filters';
import { useMeasuredWidth } from './use-measured-width';
import { useRecentStickers } from './use-recent-stickers';
import { useStickerSearch } from './use-sticker-search';

const SEARCH_DEBOUNCE_MS = 400;

interface StickerPickerProps extends PanelTabProps<StickerLink> {
  expanded?: boolean;
}

export function StickerPicker(props: StickerPickerProps) {
  const { onSelect, onSearchFocusChange, bottomInset, expanded = false } = props;
  const { colors } = useTheme();
  const list = useRef<StickerListHandle>(null);
  const [text, setText] = useState('');
  const [debouncedText, setDebouncedText] = useState('');
  const [filter, setFilter] = useState<string | null>(null);
  const [section, setSection] = useState('recent');
  const [previewed, setPreviewed] = useState<StickerLink | null>(null);
  const { packs, loaded, unavailable, hasFailed } = useStickersStore();
  useRefreshPacks();
  const { recent, clearRecent } = useRecentStickers();
  const query = filter ?? debouncedText;
  const { results, status } = useStickerSearch(query);
  const { width, measureProps } = useMeasuredWidth();
  const window = useWindowDimensions();
  const grid = stickerGrid(Math.round(width || window.width));
  const { columns } = grid;
  const entries = query
    ? buildStickerSearchEntries(results, status, columns)
    : buildStickerEntries({ columns, recent, packs, loaded, unavailable, hasFailed });

  useEffect(() => {
    const timer = setTimeout(() => setDebouncedText(text.trim()), SEARCH_DEBOUNCE_MS);
    return () => clearTimeout(timer);
  }, [text]);
  const leaveSearch = useEffectEvent(() => onSearchFocusChange(false));
  useEffect(() => () => leaveSearch(), []);

  const resetSearch = () => {
    setText('');
    setDebouncedText('');
    setFilter(null);
    Keyboard.dismiss();
  };
  const select = (sticker: StickerLink) => {
    Keyboard.dismiss();
    onSelect(sticker);
  };
  return (
    <View style={{ flex: 1 }} {...measureProps}>
      {query || expanded ? null : (
        <StickerPackTabs packs={packs} current={section} onJump={(target) => list.current?.jumpTo(target)} />
      )}
      <ListSearchField
        value={text}
        onChangeText={(value) => {
          setText(value);
          setFilter(null);
        }}
        placeholder="Поиск"
        raised
        icon={
          query ? (
            <IconButton
              icon="clock"
              size={16}
              color={colors.textSecondary}
              hitSlop={8}
              label="Недавние"
              onPress={resetSearch}
            />
          ) : null
        }
        trailing={<StickerQuickFilters selected={filter} onChoose={setFilter} />}
        onClear={() => setText('')}
        onFocus={() => onSearchFocusChange(true)}
      />
      <StickerList
        {...props}
        ref={list}
        entries={entries}
        grid={grid}
        onSelect={select}
        onPreview={setPreviewed}
        onSectionChange={setSection}
        onClearRecent={clearRecent}
      />
      <PanelBottomFade bottomInset={bottomInset} />
      <StickerPreview sticker={previewed} onClose={() => setPreviewed(null)} onSend={select} />
    </View>
  );
}
