import { useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { Keyboard, Pressable, Text, useWindowDimensions, View } from 'react-native';
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import type { StickerLink } from '@/model/contents/sticker';
import type { GifResult } from '@/model/types/stickers';
import { isOver } from '@/tools/is-over';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { makeStyles } from '@/ui/theme/make-styles';
import { BackspaceButton } from './backspace-button';
import { EmojiTab } from './emoji-tab';
import { GifPicker } from './gif-picker';
import { PanelCornerButton } from './panel-corner-button';
import { PanelScroll } from './panel-scroll';
import { type EmojiPanelTab, useEmojiPanelTabStore } from './panel-tab-store';
import { StickerPicker } from './sticker-picker';

/** Space below the lists for the panel's own buttons. */
const TAB_BAR_CLEARANCE = 54;
const BAR_ANIMATION_MS = 200;
/** A search field that takes the focus while the panel opens does not expand it. */
const OPENING_MS = 800;
/** Estimated part of the window that the keyboard covers. */
const KEYBOARD_HEIGHT_FRACTION = 0.55;

const TABS: readonly { tab: EmojiPanelTab; label: string }[] = [
  { tab: 'emoji', label: 'Эмодзи' },
  { tab: 'gif', label: 'GIF' },
  { tab: 'sticker', label: 'Стикеры' },
];

export interface EmojiPickerProps {
  onSelect(emoji: string): void;
  /** Without it the panel is a plain emoji grid. */
  onSelectGif?(gif: GifResult): void;
  onSelectSticker?(sticker: StickerLink): void;
  /** Height of the system area that the panel extends over. */
  bottomInset?: number;
  /** Whether the panel is expanded. If omitted, the panel keeps its own state. */
  gifExpanded?: boolean;
  /** Requests that the panel be expanded or collapsed. */
  onGifSearchFocusChange?(expanded: boolean): void;
  onBackspace?(): void;
}

/** Picker for emoji, GIFs and stickers. Fills the space that its parent provides. */
export function EmojiPicker({ onSelectGif, ...props }: EmojiPickerProps) {
  if (!onSelectGif) return <EmojiTab onSelect={props.onSelect} />;
  return <TabbedPanel {...props} onSelectGif={onSelectGif} />;
}

function TabbedPanel(props: EmojiPickerProps & Required<Pick<EmojiPickerProps, 'onSelectGif'>>) {
  const { onSelect, onSelectGif, onSelectSticker, bottomInset = 0, onBackspace } = props;
  const styles = useStyles();
  const router = useRouter();
  const { tab: storedTab, setTab } = useEmojiPanelTabStore();
  const tab = storedTab === 'sticker' && !onSelectSticker ? 'emoji' : storedTab;
  const [openedAt] = useState(Date.now);
  const [localExpanded, setLocalExpanded] = useState(false);
  const expanded = props.gifExpanded ?? localExpanded;
  const [scroll] = useState(() => new PanelScroll());
  const hiddenProgress = useSharedValue(0);
  const bottomPad = useBottomPad(expanded, bottomInset);

  const setBarHidden = (isHidden: boolean) =>
    hiddenProgress.set(withTiming(isHidden ? 1 : 0, { duration: BAR_ANIMATION_MS }));
  const setExpanded = (isExpanded: boolean) => {
    setLocalExpanded(isExpanded);
    props.onGifSearchFocusChange?.(isExpanded);
  };
  useEffect(() => {
    scroll.ignoreResize();
    hiddenProgress.set(withTiming(expanded ? 1 : 0, { duration: BAR_ANIMATION_MS }));
  }, [expanded, scroll, hiddenProgress]);

  const expandOnFocus = (focused: boolean) => {
    if (focused && isOver(openedAt, OPENING_MS)) setExpanded(true);
  };
  const listProps = {
    bottomPad,
    bottomInset,
    onScrollY(offset: number) {
      const canExpand = tab !== 'emoji' && !expanded;
      const barChange = scroll.handleScroll(offset, canExpand);
      if (barChange) setBarHidden(barChange === 'hide');
    },
  };
  const draggableListProps = {
    ...listProps,
    onScrollTouch: () => scroll.startDrag(),
    onScrollRelease: () => {
      if (scroll.endDrag() && !expanded) setExpanded(true);
    },
    onSearchFocusChange: expandOnFocus,
  };
  const selectTab = (newTab: EmojiPanelTab) => {
    scroll.reset();
    setBarHidden(false);
    if (expanded) setExpanded(false);
    setTab(newTab);
  };

  const hiddenOffset = TAB_BAR_CLEARANCE + bottomInset;
  const barStyle = useAnimatedStyle(() => ({
    opacity: 1 - hiddenProgress.get(),
    transform: [{ translateY: hiddenProgress.get() * hiddenOffset }],
  }));
  return (
    <View style={styles.panel}>
      {tab === 'emoji' ? (
        <EmojiTab
          {...listProps}
          fade
          onSelect={onSelect}
          onSearchFocusChange={(focused) => (focused ? expandOnFocus(true) : setExpanded(false))}
        />
      ) : null}
      {tab === 'gif' ? <GifPicker {...draggableListProps} onSelect={onSelectGif} /> : null}
      {tab === 'sticker' && onSelectSticker ? (
        <StickerPicker {...draggableListProps} onSelect={onSelectSticker} expanded={expanded} />
      ) : null}

      <Animated.View
        pointerEvents="box-none"
        style={[styles.barContainer, { bottom: bottomInset + 6 }, barStyle]}
      >
        <View style={styles.bar} accessibilityRole="tablist">
          {TABS.filter((item) => item.tab !== 'sticker' || onSelectSticker).map((item) => (
            <Pressable
              key={item.tab}
              {...keepFocusOnPress}
              accessibilityRole="tab"
              aria-selected={item.tab === tab}
              style={[styles.tab, item.tab === tab && styles.activeTab]}
              onPress={() => selectTab(item.tab)}
            >
              <Text style={[styles.label, item.tab === tab && styles.activeLabel]}>{item.label}</Text>
            </Pressable>
          ))}
        </View>
      </Animated.View>
      <Animated.View pointerEvents="box-none" style={[styles.corner, { bottom: bottomInset + 4 }, barStyle]}>
        {tab === 'emoji' && onBackspace ? <BackspaceButton onBackspace={onBackspace} /> : null}
        {tab === 'sticker' ? (
          <PanelCornerButton
            icon="settings"
            label="Наборы стикеров"
            onPress={() => router.push('/stickers/settings')}
          />
        ) : null}
      </Animated.View>
    </View>
  );
}

/** Lets the list scroll clear of the panel's buttons, and of the keyboard opened by its search. */
function useBottomPad(expanded: boolean, bottomInset: number): number {
  const { height } = useWindowDimensions();
  const [hasKeyboard, setHasKeyboard] = useState(false);
  useEffect(() => {
    const subscriptions = [
      Keyboard.addListener('keyboardDidShow', () => setHasKeyboard(true)),
      Keyboard.addListener('keyboardDidHide', () => setHasKeyboard(false)),
    ];
    return () => {
      for (const subscription of subscriptions) subscription.remove();
    };
  }, []);
  return expanded && hasKeyboard
    ? Math.round(KEYBOARD_HEIGHT_FRACTION * height)
    : bottomInset + TAB_BAR_CLEARANCE;
}

const useStyles = makeStyles((colors) => ({
  panel: { flex: 1, overflow: 'hidden', backgroundColor: colors.background },
  barContainer: { position: 'absolute', right: 0, left: 0, alignItems: 'center' },
  bar: {
    flexDirection: 'row',
    gap: 2,
    padding: 4,
    borderRadius: 21,
    backgroundColor: colors.surfaceElevated,
    boxShadow: '0 2px 8px rgba(0,0,0,0.18)',
  },
  tab: { paddingVertical: 7, paddingHorizontal: 14, borderRadius: 17 },
  activeTab: { backgroundColor: colors.background },
  label: { color: colors.textSecondary, fontSize: 14, fontWeight: '600' },
  activeLabel: { color: colors.text },
  corner: { position: 'absolute', right: 12 },
}));
